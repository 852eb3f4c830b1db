// All that the first paint waits for: the window shows in the person's theme while the program is still being read.
import { applyTheme } from './appearance/theme.ts'
import { loadAppearance } from './prefs/appearance.ts'

applyTheme(loadAppearance().theme)
