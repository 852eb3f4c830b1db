// Gives the one vault its store, its questions and its login. The vault and its cryptography load on first use.

import { app, safeStorage } from 'electron'
import { getSession, mainLogin } from '../session/index.ts'
import { platformSecretStore } from '../session/secret-store.ts'
import { Binding } from './binding.ts'
import { cancelQuestions, confirm } from './questions/index.ts'
import { createFileStore } from './store/file-store.ts'
import { accountsIn } from './store/keys.ts'
import type { VaultStore } from './store/types.ts'
import type { SecretVault } from './vault/vault.ts'
import { cancelSecretRestore, closeSecretQr } from './windows/index.ts'

export const binding = new Binding(mainLogin)

let store: VaultStore | undefined
let loading: Promise<SecretVault> | undefined
let loaded: SecretVault | null = null

function getStore(): VaultStore {
  const keychain = platformSecretStore(safeStorage, process.platform)
  store ??= createFileStore(app.getPath('userData'), keychain, () => getSession().login.isRemembered())
  return store
}

export function loadVault(): Promise<SecretVault> {
  loading ??= import('./vault/vault.ts').then(({ SecretVault }) => {
    loaded = new SecretVault({ store: getStore(), confirm })
    return loaded
  })
  return loading
}

/** Null until its first use; nothing is under way in it then. */
export const loadedVault = (): SecretVault | null => loaded

/** The accounts that this install keeps a record for, whoever is signed in. */
export const storedAccounts = async (): Promise<string[]> => accountsIn(await getStore().keys())

export const secretVaultBoundTo = (): string | null => binding.userId

/** At sign-out, and when another person signs in. What is stored stays. */
export function unbindSecretVault(): void {
  binding.unbind()
  loaded?.signOut()
  endSecretDialogs()
}

/**
 * Also when the page that began them is gone, since no other can save the recovery key on the screen. The login stays
 * bound then: an unbound page may speak for every stored account.
 */
export function endSecretDialogs(): void {
  loaded?.endRun()
  closeSecretQr()
  cancelQuestions()
  cancelSecretRestore()
}

/** The account was signed up from this install in this run. */
export function noteSecretSignUp(userId: string): void {
  const ensureSameLogin = binding.watch()
  loadVault()
    .then((vault) => {
      ensureSameLogin()
      vault.identity.noteSignUp(userId)
    })
    // Without the note, the person is asked before the first identity is made.
    .catch(() => {})
}
