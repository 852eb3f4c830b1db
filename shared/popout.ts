/** The data of the window message by which the bridge hands the pop-out's message port to its page. */
export const POPOUT_PORT_MESSAGE = 'palvorin:popout-port'

/** From the main page to the pop-out. A frame's `buf` holds `w` × `h` pixels of four bytes: red, green, blue, alpha. */
export type PopoutMessage =
  { type: 'frame'; w: number; h: number; buf: ArrayBuffer } | { type: 'title'; title: string } | { type: 'end' }
