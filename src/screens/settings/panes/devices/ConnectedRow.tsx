/*
 * Draws the row on what else is connected to the account, with links to the panes that manage it.
 * Bots are mentioned in every case; the AI tools join the hint and the links only when aiConnected
 * is true.
 */
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import type { PaneProps, SettingsTab } from '../../page.ts'
import { BOTS_SURVIVE_SIGN_OUT } from './session-words.ts'

const AI_TOOLS_SIGNED_OUT = 'AI tools you gave a token are signed out by Sign out everywhere else.'

export interface ConnectedRowProps extends Pick<PaneProps, 'onOpenPane'> {
  aiConnected: boolean
}

export function ConnectedRow({ aiConnected, onOpenPane }: ConnectedRowProps) {
  return (
    <SettingsRow
      id="devices.connected"
      label="Also connected to your account"
      hint={aiConnected ? `${AI_TOOLS_SIGNED_OUT} ${BOTS_SURVIVE_SIGN_OUT}` : BOTS_SURVIVE_SIGN_OUT}
      control={
        <>
          {aiConnected && <PaneRef tab="aiAccess" label="AI access" name="Manage AI access" onOpenPane={onOpenPane} />}
          <PaneRef tab="developer" label="Bots" name="Manage bots in Developer" onOpenPane={onOpenPane} />
        </>
      }
    />
  )
}

/**
 * The label is short because the row gives it context. A screen reader hears the longer name
 * instead, so “Bots” is announced as “Manage bots in Developer”.
 */
function PaneRef({
  tab,
  label,
  name,
  onOpenPane,
}: Pick<PaneProps, 'onOpenPane'> & { tab: SettingsTab; label: string; name: string }) {
  return (
    <button type="button" className="link" aria-label={name} onClick={() => onOpenPane(tab)}>
      {label}
    </button>
  )
}
