import { laterScreen } from '../../ground/state/later.ts'

/** The cards of the invite links in a body, in an element of the class "invite-embeds". */
export const InviteEmbeds = laterScreen<{ body: string }>()
