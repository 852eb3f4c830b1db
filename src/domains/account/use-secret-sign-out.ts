import { ConnectionContext } from '../../ground/gateway/connection-context.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { useStable } from '../../ground/state/latest.ts'
import { type ConfirmOptions, useAsk, useToast } from '../../ground/ui/feedback/index.ts'
import { SecretContext, SecretDmsContext, secretSignOutText, secretStillListedText } from '../secret/index.ts'

const SIGN_OUT_CONFIRM: ConfirmOptions = {
  title: 'Sign out of Palvorin on this computer?',
  body: 'To get back in, you’ll need your email and password.',
  confirmLabel: 'Sign out',
  tone: 'danger',
}

const HERE = 'computer'
const LOSES_UNSENT = 'Some of what you wrote or changed hasn’t been sent yet, and would be lost.'
const NOT_SIGNED_OUT = 'Signing out didn’t work — try again.'
const NOT_REMOVED = 'Your secret chats couldn’t be removed from this computer. Sign in and out again to retry.'

function keepSecretChats(soleDevice: boolean | undefined): ConfirmOptions {
  const { title, body, keep, remove } = secretSignOutText(HERE, soleDevice)
  return {
    title,
    body,
    confirmLabel: keep,
    cancelLabel: remove,
    tone: 'primary',
    followsAnother: true,
    initialFocus: 'confirm',
  }
}

/** Signs out after asking, and after asking what becomes of this computer's secret-chat keys. */
export function useSecretSignOut(logout: () => void | Promise<void>): () => Promise<void> {
  const ask = useAsk()
  const toast = useToast()
  const secret = useDomain(SecretContext)
  const secretDms = useDomain(SecretDmsContext)
  const connection = useDomain(ConnectionContext)

  /** False when the person backed out. Keys can't be brought back, so only a press on the button removes them. */
  async function settleSecretChats(): Promise<boolean> {
    const { state, controller } = secret.get()
    if (!controller || !state?.vault || state.vault.kind === 'none') return true

    const answer = await ask(keepSecretChats(state.vault.sole))
    if (answer === 'dismissed') return false
    try {
      const outcome = await controller.signOut(answer === 'confirmed')
      if (outcome === 'declined') return false
      if (outcome !== 'ok') toast(secretStillListedText(HERE), 'error', { ofAccount: false })
    } catch (error) {
      console.warn('[account] secret-chat sign-out failed', error)
      if (answer === 'declined') toast(NOT_REMOVED, 'error', { ofAccount: false })
    }
    return true
  }

  return useStable(async () => {
    const holdsUnsent = connection.get().hasUnsentActions() || secretDms.get().controller?.holdsUnsent()
    const loss = holdsUnsent && { body: `${LOSES_UNSENT} ${SIGN_OUT_CONFIRM.body}` }
    if ((await ask({ ...SIGN_OUT_CONFIRM, ...loss })) !== 'confirmed' || !(await settleSecretChats())) return
    try {
      await logout()
    } catch (error) {
      console.warn('[account] sign-out failed', error)
      toast(NOT_SIGNED_OUT, 'error', { key: 'sign-out-failed' })
    }
  })
}
