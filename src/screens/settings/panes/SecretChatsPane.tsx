import type { PaneProps } from '../page.ts'

/** The pane itself belongs to the secret chats' screens, and the root hands it in. */
export const SecretChatsPane = ({ SecretPane, secret, suspended }: PaneProps) =>
  secret && <SecretPane secret={secret} suspended={suspended} />
