// Gives the vaults their store, their questions and their login. The vault and its cryptography load on first use.

import { app, safeStorage } from 'electron'
import { getSession, mainLogin } from '../session/index.ts'
import { OFFICIAL_SERVICE, serviceOf } from '../session/login-record.ts'
import { platformSecretStore } from '../session/secret-store.ts'
import { Binding, serviceOfLogin } from './binding.ts'
import { cancelQuestions, confirm } from './questions/index.ts'
import { createFileStore } from './store/file-store.ts'
import { accountsIn } from './store/keys.ts'
import { storeOfService } from './store/service-store.ts'
import type { VaultStore } from './store/types.ts'
import type { SecretVault } from './vault/vault.ts'
import { cancelSecretRestore, closeSecretQr } from './windows/index.ts'

export const binding = new Binding(mainLogin)

type VaultOf = (service: string) => SecretVault

let store: VaultStore | undefined
let loading: Promise<VaultOf> | undefined
const vaults = new Map<string, SecretVault>()

function getStore(): VaultStore {
  const keychain = platformSecretStore(safeStorage, process.platform)
  store ??= createFileStore(app.getPath('userData'), keychain, () => getSession().login.isRemembered())
  return store
}

/** Each service has a vault of its own, in memory too. */
export function loadVaults(): Promise<VaultOf> {
  loading ??= import('./vault/vault.ts').then(({ SecretVault }) => (service) => {
    const vault = vaults.get(service) ?? new SecretVault({ store: storeOfService(getStore(), service), confirm })
    vaults.set(service, vault)
    return vault
  })
  return loading
}

/** The service of the bound login. A page that is signed out speaks for the accounts of the server that it shows. */
export const currentService = (shownServer?: string): string =>
  binding.service ?? (shownServer ? serviceOf(shownServer) : OFFICIAL_SERVICE)

/** Null until its first use; nothing is under way in it then. */
export const loadedVault = (): SecretVault | null => vaults.get(currentService()) ?? null

/** The current service's accounts that this install keeps a record for, whoever is signed in. */
export const storedAccounts = async (shownServer?: string): Promise<string[]> =>
  accountsIn(await storeOfService(getStore(), currentService(shownServer)).keys())

export const secretVaultBoundTo = (): string | null => binding.userId

/** At sign-out, and when another person signs in. What is stored stays. */
export function unbindSecretVault(): void {
  binding.unbind()
  for (const vault of vaults.values()) vault.signOut()
  endSecretDialogs()
}

/**
 * Also when the page that began them is gone, since no other can save the recovery key on the screen. The login stays
 * bound then: an unbound page may speak for every stored account.
 */
export function endSecretDialogs(): void {
  for (const vault of vaults.values()) vault.endRun()
  closeSecretQr()
  cancelQuestions()
  cancelSecretRestore()
}

/** The account was signed up from this install in this run. */
export function noteSecretSignUp(userId: string): void {
  const ensureSameLogin = binding.watch()
  Promise.all([loadVaults(), mainLogin()])
    .then(([vaultOf, login]) => {
      ensureSameLogin()
      vaultOf(serviceOfLogin(login)).identity.noteSignUp(userId)
    })
    // Without the note, the person is asked before the first identity is made.
    .catch(() => {})
}
