import { useCallback, useEffect, useMemo, useState } from 'react'
import { patched } from '../../ground/state/records.ts'

/** The conversation whose thread the call's side panel shows. */
export type CallChat = { kind: 'dm'; userId: string } | { kind: 'group'; groupId: string }

/** True while a call to one person rings out; "declined" after they said no. */
export type CallingOut = boolean | 'declined'

interface CallFields {
  /** "call" while a call is open, minimised or not. */
  view: 'home' | 'call'
  /** The name under which a room is joined. */
  name: string
  /** The room of the current call, or of the last one. */
  room: string
  callingOut: CallingOut
  callChat: CallChat | null
  /** The side panel is open and has room. */
  callPanelVisible: boolean
  callPanelTab: string
}

export type CallState = CallFields & { change(changes: Partial<CallFields>): void }

const NO_CALL: CallFields = {
  view: 'home',
  name: '',
  room: '',
  callingOut: false,
  callChat: null,
  callPanelVisible: false,
  callPanelTab: 'chat',
}

/** What presence, navigation and notifications must know of the call before the call's own hooks can be made. */
export function useCallState(selfName: string | undefined): CallState {
  const [fields, setFields] = useState(NO_CALL)
  const change = useCallback((changes: Partial<CallFields>) => {
    const panel = changes.view === 'home' && { callPanelTab: NO_CALL.callPanelTab }
    setFields((held) => patched(held, { ...changes, ...panel }))
  }, [])

  // A rename during a call shows from the next one.
  useEffect(() => {
    if (selfName !== undefined && fields.view === 'home') change({ name: selfName })
  }, [selfName, fields.view, change])

  return useMemo(() => ({ ...fields, change }), [fields, change])
}
