// Values that must be the same in the program and in its installer.

/** The system groups our notifications and taskbar entries under it, and names the login item after it. */
export const APP_USER_MODEL_ID = 'com.palvorin.desktop'
export const LINK_SCHEME = 'palvorin'
