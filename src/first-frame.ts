// All that the first paint waits for: the window shows in the person's theme while the program is still being read.
import { applyTheme } from './domains/appearance/index.ts'
import { openEarlySocket } from './ground/gateway/early-socket.ts'
import { loadAppearance } from './ground/prefs/appearance.ts'

applyTheme(loadAppearance().theme)
openEarlySocket().catch(() => {}) // the program connects by itself, and reports what fails
