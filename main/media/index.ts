// What the rest of the main process asks of the file and media stores. There are none yet, so nothing is open.

/** At sign-out: deletes every half-received file, and returns the bytes freed. */
export const clearMediaPartials = async (): Promise<number> => 0

/** Closes the writers of received files; drops save grants and hash sessions. */
export function closeAllFiles(): void {}

/** Ends every open write, keeping the bytes of downloads that can be resumed. */
export async function closeAllMediaWrites(): Promise<void> {}
