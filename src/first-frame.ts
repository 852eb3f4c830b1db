// All that the first paint waits for: the window shows in the person's theme while the program is still being read.
import { applyTheme } from './domains/appearance/index.ts'
import { loadAppearance } from './ground/prefs/appearance.ts'

applyTheme(loadAppearance().theme)
