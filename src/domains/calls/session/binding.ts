import { unreachable } from '../../../../shared/unreachable.ts'
import type { CallBinding, CallChat } from '../state.ts'
import type { CallGateway } from './context.ts'

export function announceJoin(binding: CallBinding, roomId: string, { calls, groups, communities }: CallGateway): void {
  if (binding.kind === 'dm') calls.get().sendDmCallJoin(binding.withUserId, roomId)
  if (binding.kind === 'group') groups.get().sendGroupCallJoin(binding.groupId)
  if (binding.kind === 'voice') communities.get().sendVoiceJoin(binding.communityId, binding.channelId)
}

export function announceLeave(binding: CallBinding, { calls, groups, communities }: CallGateway): void {
  if (binding.kind === 'dm') calls.get().sendDmCallLeave(binding.withUserId)
  if (binding.kind === 'group') groups.get().sendGroupCallLeave(binding.groupId)
  if (binding.kind === 'voice') communities.get().sendVoiceLeave(binding.communityId, binding.channelId)
}

export function chatForBinding(binding: CallBinding): CallChat | null {
  switch (binding.kind) {
    case 'dm':
      return { kind: 'dm', userId: binding.withUserId }
    case 'group':
      return { kind: 'group', groupId: binding.groupId }
    case 'voice':
    case 'event':
    case 'none':
      return null
    default:
      return unreachable(binding)
  }
}

export const voiceChannelOf = (binding: CallBinding) => (binding.kind === 'voice' ? binding : null)
