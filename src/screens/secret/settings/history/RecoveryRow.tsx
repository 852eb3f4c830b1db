import { useEffect, useRef } from 'react'
import { onSecretQrClosed, secretRefusalText } from '../../../../domains/secret/index.ts'
import { useStable } from '../../../../ground/state/latest.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { Act } from '../../Act.tsx'
import { unlessDeclined } from '../../use-act.ts'
import { HISTORY, type SectionProps } from '../pane.ts'
import { useOpen } from '../use-open.ts'

const WORDS = HISTORY.recovery
const SAVE_TEXTS = { saved: WORDS.resultSaved, pending: WORDS.pending, 'not-saved': WORDS.resultNotSaved }

/** A key that was shown and never confirmed is always given up. */
function useShownKey({ actions, act }: SectionProps) {
  const { open, setOpen, focusRef } = useOpen()
  const mounted = useRef(false)
  /** False again while the key is being saved: giving it up then would report a saved key as lost. */
  const unconfirmed = useRef(false)

  const cancel = useStable(() => {
    if (!unconfirmed.current) return
    unconfirmed.current = false
    setOpen(false)
    void actions.recoveryCancel()
  })

  useEffect(() => {
    mounted.current = true
    const stop = onSecretQrClosed((kind) => kind === 'recovery' && cancel())
    return () => {
      mounted.current = false
      stop()
      cancel()
    }
  }, [cancel])

  const show = () =>
    act(async () => {
      if (!(await actions.recoveryShow())) return secretRefusalText()
      unconfirmed.current = true
      return mounted.current ? setOpen(true) : cancel()
    })

  const save = () =>
    act(async () => {
      unconfirmed.current = false
      return SAVE_TEXTS[await actions.recoverySave().finally(() => setOpen(false))]
    })

  return { shown: open, focusRef, show, save, cancel }
}

export function RecoveryRow(props: SectionProps) {
  const { state, actions, busy, act } = props
  const { shown, focusRef, show, save, cancel } = useShownKey(props)
  const hasKey = state.status?.recovery?.present
  const remove = () => act(async () => unlessDeclined(await actions.recoveryRemove(), WORDS.resultRemoved))

  const control = shown ? (
    <>
      <Act key="saved" label={WORDS.saved} primary off={busy} btnRef={focusRef} onAct={save} />
      <Act key="cancel" label={WORDS.cancel} off={busy} onAct={cancel} />
    </>
  ) : (
    <>
      <Act label={hasKey ? WORDS.replace : WORDS.save} off={busy} btnRef={focusRef} onAct={show} />
      {hasKey && <Act label={WORDS.remove} danger off={busy} onAct={remove} />}
    </>
  )
  return (
    <SettingsRow
      id="secretChats.recovery"
      label={WORDS.label}
      hint={WORDS.hint}
      control={control}
      below={shown ? <SettingsNote tone="info">{WORDS.shown}</SettingsNote> : undefined}
    />
  )
}
