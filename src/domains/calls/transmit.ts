export interface HeldKeys {
  inputMode: 'voice' | 'ptt'
  pushToTalkHeld: boolean
  pushToMuteHeld: boolean
}

interface MicSituation extends HeldKeys {
  micOn: boolean
  deafened: boolean
}

export const micTransmitting = ({ micOn, deafened, inputMode, pushToTalkHeld, pushToMuteHeld }: MicSituation) =>
  micOn && !deafened && !pushToMuteHeld && (inputMode === 'voice' || pushToTalkHeld)
