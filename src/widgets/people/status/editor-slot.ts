// The page has one status editor, beside the account bar. Other screens open it through here.
let openEditor: (() => void) | null = null

export function registerStatusEditor(open: () => void): () => void {
  openEditor = open
  return () => {
    if (openEditor === open) openEditor = null
  }
}

/** False when there is no editor to open. */
export function openStatusEditor(): boolean {
  openEditor?.()
  return openEditor !== null
}
