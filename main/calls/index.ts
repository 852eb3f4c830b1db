// What the rest of the main process asks of call media. There is none yet, so nothing is running.

/** Stops every per-application audio capture. */
export function stopAllAudio(): void {}

/** Ends remote control, and releases the keys and buttons that it holds. */
export function closeInputGate(): void {}

/** Unregisters the global shortcuts and stops the held-key hook. */
export function teardownKeybinds(): void {}
