// What the program and its installer must tell the system alike.

/** The system groups our notifications and taskbar entries under it, and names the login item after it. */
export const APP_USER_MODEL_ID = 'com.palvorin.desktop'
export const LINK_SCHEME = 'palvorin'
