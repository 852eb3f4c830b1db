/*
 * Draws the member picker twice with fixed friends: once with a name field and a locked member,
 * once with nobody to choose.
 */
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { MemberPicker } from '../../../src/widgets/forwarding/index.ts'
import { noop } from './layout.tsx'

const NAMES = ['Amadou', 'Hanne', 'Ilvo', 'Kit', 'Noor', 'Saskia', 'Teun', 'Wilhelmina van der Westhuizen']

/**
 * The name serves as both userId and displayName, so names must be unique and 'Hanne' in locked
 * fits either.
 */
const FRIENDS = NAMES.map<FriendRecord>((name) => ({
  userId: name,
  displayName: name,
  username: `${name}#4821`,
  status: 'online',
}))

export const NewGroup = () => (
  <MemberPicker
    title="New group"
    friends={FRIENDS}
    locked={['Hanne']}
    withName
    confirmLabel="Create group"
    onConfirm={noop}
    onCancel={noop}
  />
)

export const NobodyToAdd = () => (
  <MemberPicker title="Add to Launch crew" friends={[]} confirmLabel="Add" onConfirm={noop} onCancel={noop} />
)
