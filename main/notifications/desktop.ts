export type Look = Pick<Electron.NotificationConstructorOptions, 'title' | 'body' | 'timeoutType' | 'toastXml'>

export interface ToastEvents {
  onClick(): void
  /** Not called when the program closes it. One that timed out still lies in the system's notification centre. */
  onClose(timedOut: boolean): void
  onFailed(error: string): void
}

export interface ToastHandle {
  close(): void
}

/** What notifications need of the operating system and of the main window. */
export interface Desktop {
  /** Always silent: the page plays its own tones. Throws when the system refuses. */
  showToast(look: Look, events: ToastEvents): ToastHandle
  isSupported(): boolean
  isForeground(): boolean
  isScreenLocked(): boolean
  /** A secret-chat window has the person's whole attention, and nothing may appear over it. */
  inputHeld(): boolean
  /** Flashes the taskbar entry, unless the program is in the foreground. */
  askForAttention(): void
  showAndFocus(): void
}
