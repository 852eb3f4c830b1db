interface MicSituation {
  micOn: boolean
  deafened: boolean
  inputMode: 'voice' | 'ptt'
  pushToTalkHeld: boolean
  pushToMuteHeld: boolean
}

export const micTransmitting = ({ micOn, deafened, inputMode, pushToTalkHeld, pushToMuteHeld }: MicSituation) =>
  micOn && !deafened && !pushToMuteHeld && (inputMode === 'voice' || pushToTalkHeld)
