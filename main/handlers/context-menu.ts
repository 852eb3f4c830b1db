// One right-click allows one action, for a short time, and only what its own facts allowed: otherwise the page could
// read the clipboard at will by pasting.

import type { ContextMenuParams, WebContents } from 'electron'
import { CH } from '../../bridge/channels.ts'
import type { ContextMenuRequest, EditVerb } from '../../bridge/records.ts'
import { CONTEXT_GRANT_TTL_MS } from '../../shared/limits.ts'
import { handle } from '../ipc.ts'
import { getPage, sendToRenderer } from '../main-window.ts'

const EDIT_ALLOWED: Record<EditVerb, (click: ContextMenuRequest) => boolean> = {
  cut: (click) => click.isEditable && click.canCut,
  copy: (click) => click.canCopy,
  paste: (click) => click.isEditable && click.canPaste,
  selectAll: (click) => click.canSelectAll,
  undo: (click) => click.isEditable && click.canUndo,
  redo: (click) => click.isEditable && click.canRedo,
}

const isEditVerb = (value: unknown): value is EditVerb =>
  typeof value === 'string' && Object.hasOwn(EDIT_ALLOWED, value)

const webUrlOrNull = (address: string) => (/^https?:\/\//i.test(address) ? address : null)

function requestOf(params: ContextMenuParams): ContextMenuRequest {
  const { canEditRichly, canCut, canCopy, canPaste, canSelectAll, canUndo, canRedo } = params.editFlags
  return {
    x: params.x,
    y: params.y,
    selectionText: params.selectionText,
    isEditable: params.isEditable,
    canEditRichly,
    canCut,
    canCopy,
    canPaste,
    canSelectAll,
    canUndo,
    canRedo,
    isImage: params.mediaType === 'image' && params.hasImageContents,
    imageUrl: params.mediaType === 'image' ? webUrlOrNull(params.srcURL) : null,
    misspelledWord: params.misspelledWord,
    suggestions: params.dictionarySuggestions,
  }
}

let grant: { click: ContextMenuRequest; at: number } | undefined

function takeGrant(): ContextMenuRequest | undefined {
  const taken = grant
  grant = undefined
  return taken && performance.now() - taken.at <= CONTEXT_GRANT_TTL_MS ? taken.click : undefined
}

export function attachContextMenu(page: WebContents): void {
  page.on('context-menu', (_event, params) => {
    grant = { click: requestOf(params), at: performance.now() }
    sendToRenderer(CH.ctx.show, grant.click)
  })
}

export function registerContextMenuHandlers(): void {
  handle(CH.ctx.edit, (verb) => {
    const click = takeGrant()
    if (click && isEditVerb(verb) && EDIT_ALLOWED[verb](click)) getPage()?.[verb]()
  })

  handle(CH.ctx.copyImage, () => {
    const click = takeGrant()
    const page = getPage()
    if (!click?.isImage || !page) return false
    page.copyImageAt(click.x, click.y)
    return true
  })

  handle(CH.ctx.replaceMisspelling, (word) => {
    const suggestion = takeGrant()?.suggestions.find((offered) => offered === word)
    if (suggestion !== undefined) getPage()?.replaceMisspelling(suggestion)
  })
}
