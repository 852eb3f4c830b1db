// The other programs on a played desktop. Each has one window, and plays one tone.

const program = (title: string, hwnd: number, toneHz: number, left: number, width: number) => ({
  title,
  name: `${title.toLowerCase()}.exe`,
  // Above every process id that Linux hands out, so never the program's own.
  pid: 5_000_000 + hwnd,
  hwnd,
  sourceId: `window:${hwnd}:0`,
  rect: { left, top: 100, width, height: 600 },
  toneHz,
})

export const PROGRAMS = {
  notes: program('Notes', 1001, 440, 200, 1000),
  player: program('Player', 1002, 1320, 1300, 500),
}
