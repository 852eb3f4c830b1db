import Hash from 'lucide-react/icons/hash'
import Volume2 from 'lucide-react/icons/volume-2'
import type { ChannelRecord } from '../../../domains/communities/index.ts'

export function ChannelIcon({ kind }: Pick<ChannelRecord, 'kind'>) {
  const Icon = kind === 'voice' ? Volume2 : Hash
  return <Icon className="icon" aria-hidden />
}
