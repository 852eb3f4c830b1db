let onScreen: string | null = null

/** Marks that peer's secret thread as shown. The returned function clears the mark, unless a newer thread set it. */
export function showSecretThread(peerId: string): () => void {
  onScreen = peerId
  return () => {
    if (onScreen === peerId) onScreen = null
  }
}

export const secretThreadOnScreen = (peerId: string): boolean => onScreen === peerId
