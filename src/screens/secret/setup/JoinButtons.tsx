import KeyRound from 'lucide-react/icons/key-round'
import Smartphone from 'lucide-react/icons/smartphone'
import { Act } from '../Act.tsx'
import { PANE } from '../words.ts'
import type { DeviceActions } from './device-actions.ts'

const WORDS = PANE.thisDevice

export const JoinButtons = ({ off, actions }: { off: boolean; actions: DeviceActions }) => (
  <>
    <Act label={WORDS.showOnPhone} icon={Smartphone} primary off={off} onAct={actions.onShowOnPhone} />
    <Act label={WORDS.useCode} icon={KeyRound} title={WORDS.useCodeHint} off={off} onAct={actions.onShowCode} />
  </>
)
