let onScreen: string | null = null

/** Marks that peer's secret thread as shown. The undo leaves the mark of a thread that has mounted since. */
export function showSecretThread(peerId: string): () => void {
  onScreen = peerId
  return () => {
    if (onScreen === peerId) onScreen = null
  }
}

export const secretThreadOnScreen = (peerId: string): boolean => onScreen === peerId
