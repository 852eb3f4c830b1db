import type { LucideIcon } from 'lucide-react'
import ClipboardPaste from 'lucide-react/icons/clipboard-paste'
import Copy from 'lucide-react/icons/copy'
import Download from 'lucide-react/icons/download'
import Images from 'lucide-react/icons/images'
import Link from 'lucide-react/icons/link'
import Redo from 'lucide-react/icons/redo-2'
import Scissors from 'lucide-react/icons/scissors'
import Search from 'lucide-react/icons/search'
import SpellCheck from 'lucide-react/icons/spell-check'
import TextSelect from 'lucide-react/icons/square-dashed-text'
import Undo from 'lucide-react/icons/undo-2'
import type { EditVerb } from '../../../bridge/records.ts'
import type { HistoryStep } from '../../ground/ui/controls/index.ts'
import type { MenuAction, MenuModel } from './model.ts'
import { searchLabel } from './web-search.ts'

const MAX_SUGGESTIONS = 5

interface Row {
  label: string
  icon: LucideIcon
  action: MenuAction
  /** For a screen reader, where the label alone says too little. */
  name?: string
  shortcut?: string
  unavailable?: boolean
}

const EDITS = {
  undo: { label: 'Undo', icon: Undo, shortcut: 'Ctrl+Z' },
  redo: { label: 'Redo', icon: Redo, shortcut: 'Ctrl+Shift+Z' },
  cut: { label: 'Cut', icon: Scissors, shortcut: 'Ctrl+X' },
  copy: { label: 'Copy', icon: Copy, shortcut: 'Ctrl+C' },
  paste: { label: 'Paste', icon: ClipboardPaste, shortcut: 'Ctrl+V' },
  selectAll: { label: 'Select all', icon: TextSelect, shortcut: 'Ctrl+A' },
} as const satisfies Record<EditVerb, Partial<Row>>

const editRow = (verb: EditVerb, allowed: boolean): Row => ({
  ...EDITS[verb],
  action: { kind: 'edit', verb },
  unavailable: !allowed,
})

function historyRow(step: HistoryStep, allowed: boolean, { ownHistory: history }: MenuModel): Row {
  if (!history) return editRow(step, allowed)
  return { ...editRow(step, history.can(step)), action: { kind: 'ownHistory', history, step } }
}

function spellingRows({ misspelledWord, suggestions }: MenuModel): Row[] {
  if (!misspelledWord) return []
  return suggestions.slice(0, MAX_SUGGESTIONS).map((word) => ({
    label: word,
    name: `Replace “${misspelledWord}” with “${word}”`,
    icon: SpellCheck,
    action: { kind: 'replaceWord', word },
  }))
}

const editingSections = (model: MenuModel): Row[][] => [
  [historyRow('undo', model.canUndo, model), historyRow('redo', model.canRedo, model)],
  [editRow('cut', model.canCut), editRow('copy', model.canCopy), editRow('paste', model.canPaste)],
  [editRow('selectAll', model.canSelectAll)],
]

function imageRows({ isImage, isInPlace, saveImage: save, imageUrl: url }: MenuModel): Row[] {
  if (!isImage) return []
  const rows: Row[] = [{ label: 'Copy image', icon: Images, action: { kind: 'copyImage', isInPlace } }]
  if (save) rows.push({ label: 'Save image as…', icon: Download, action: { kind: 'saveImage', save } })
  if (url) rows.push({ label: 'Copy image address', icon: Link, action: { kind: 'copyImageUrl', url } })
  return rows
}

function selectionRows({ isEditable, selectionText }: MenuModel): Row[] {
  const query = selectionText.trim()
  if (isEditable || !query) return []
  return [editRow('copy', true), { label: searchLabel(query), icon: Search, action: { kind: 'search', query } }]
}

/** The menu's rows, in groups with a separator between them. */
export const sectionsOf = (model: MenuModel): Row[][] =>
  [
    spellingRows(model),
    ...(model.isEditable ? editingSections(model) : []),
    imageRows(model),
    selectionRows(model),
  ].filter((rows) => rows.length > 0)
