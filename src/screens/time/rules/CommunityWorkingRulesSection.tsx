import { useLayoutEffect, useRef, useState } from 'react'
import type { CommunityRecord, WorkingRuleSet, WorkingRulesFrame } from '../../../../shared/frames/index.ts'
import { describeWorkingRules } from '../../../../shared/time/hours/rule-sets.ts'
import { MAX_WORKING_RULE_SETS_PER_COMMUNITY } from '../../../../shared/time/limits.ts'
import { useTimeApi, useTimeReads, useWorkingRulesWrite } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped } from '../../../ground/ui/overlay/index.ts'
import { SettingsChip, SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import {
  ErrorLine,
  LoadNote,
  Note,
  PaneOfflineNote,
  RowAction,
  RowLine,
  Rows,
  Stack,
  useConfirmDelete,
  useInlineEditorFocus,
} from '../common/index.ts'
import { RulesEditor } from './RulesEditor.tsx'

const HINT =
  'Each contract follows one set; a contract that names none follows the default. A flexible set lets people place their own hours within the day.'
const NOT_OFFERED = 'This server can’t keep working rules yet. It will once the server is updated.'

export function CommunityWorkingRulesSection({ community: { id: communityId } }: { community: CommunityRecord }) {
  const offered = useConnectionApi((api) => api.features.flexHours)
  const { timedOut, retry } = useTimeReads([offered && { type: 'working-rules-req', communityId }], { refresh: true })
  const rules = useTimeApi((api) => api.workingRules[communityId])
  const content = rules ? (
    <Stack>
      <RuleSets {...rules} />
    </Stack>
  ) : (
    <LoadNote failed={timedOut} loading="Loading…" failure="The working rules did not load." onRetry={retry} />
  )
  return (
    <>
      {offered && <PaneOfflineNote />}
      <SettingsSection title="Working rules" hint={offered ? HINT : NOT_OFFERED}>
        <SettingsRow wide id="community.workingRules" control={offered && content} />
      </SettingsSection>
    </>
  )
}

function RuleSets({ communityId, sets, defaultId }: WorkingRulesFrame) {
  const [editor, setEditor] = useState<{ key: number; set?: WorkingRuleSet } | null>(null)
  const editButton = useRef<HTMLElement>(null)
  const { triggerRef } = useInlineEditorFocus(editor !== null, () =>
    editButton.current?.isConnected ? editButton.current : null,
  )

  const [deletingId, setDeletingId] = useState<string | null>(null)
  const isDeleted = deletingId !== null && !sets.some(({ id }) => id === deletingId)
  useLayoutEffect(() => void (isDeleted && focusIfDropped(triggerRef.current)), [isDeleted, triggerRef])

  function open(set?: WorkingRuleSet, button?: HTMLElement) {
    editButton.current = button ?? null
    setEditor({ key: (editor?.key ?? 0) + 1, set })
  }

  const addition =
    sets.length < MAX_WORKING_RULE_SETS_PER_COMMUNITY ? (
      <Button ref={triggerRef} type="button" variant="ghost" onClick={() => open()}>
        New rule set
      </Button>
    ) : (
      <Note>A company can have at most {MAX_WORKING_RULE_SETS_PER_COMMUNITY} rule sets.</Note>
    )
  return (
    <>
      {sets.length === 0 && !editor && (
        <Note>No rule sets yet. Without one, every change to someone’s hours is asked for.</Note>
      )}
      {sets.length > 0 && (
        <Rows label="Rule sets">
          {sets.map((set) => (
            <RulesRow
              key={set.id}
              {...{ communityId, set }}
              isDefault={set.id === defaultId}
              isOpen={set.id === editor?.set?.id}
              onEdit={(button) => open(set, button)}
              onDeleting={() => setDeletingId(set.id)}
            />
          ))}
        </Rows>
      )}
      {editor ? (
        <RulesEditor key={editor.key} {...{ communityId, sets }} edited={editor.set} onDone={() => setEditor(null)} />
      ) : (
        addition
      )}
    </>
  )
}

interface RulesRowProps {
  communityId: string
  set: WorkingRuleSet
  isDefault: boolean
  isOpen: boolean
  onEdit(button: HTMLElement): void
  onDeleting(): void
}

function RulesRow({ communityId, set, isDefault, isOpen, onEdit, onDeleting }: RulesRowProps) {
  const { id, name } = set
  const { locked, error, send } = useWorkingRulesWrite(communityId)
  const { kind, details } = describeWorkingRules(set)
  const remove = useConfirmDelete(
    name,
    { body: 'A set that contracts follow cannot be deleted — move those contracts to another set first.' },
    () => {
      onDeleting()
      send({ type: 'working-rules-delete', rulesId: id })
    },
  )
  return (
    <li>
      <RowLine
        title={
          <>
            <bdi>{name}</bdi>
            <SettingsChip>{set.flex ? 'Flexible' : 'Fixed'}</SettingsChip>
            {isDefault && <SettingsChip tone="accent">Default</SettingsChip>}
          </>
        }
        meta={[kind, ...details].map((line) => <p key={line}>{line}</p>)}
      >
        <RowAction aria-label={`Edit ${name}`} aria-pressed={isOpen} onClick={(event) => onEdit(event.currentTarget)}>
          Edit
        </RowAction>
        <RowAction
          aria-label={isDefault ? `Stop using ${name} as the default` : `Make default: ${name}`}
          unavailable={locked}
          onClick={() => send({ type: 'working-rules-default-set', rulesId: isDefault ? null : id })}
        >
          {isDefault ? 'No default' : 'Make default'}
        </RowAction>
        <RowAction variant="ghost-danger" aria-label={`Delete ${name}`} unavailable={locked} onClick={remove}>
          Delete
        </RowAction>
      </RowLine>
      <ErrorLine>{error}</ErrorLine>
    </li>
  )
}
