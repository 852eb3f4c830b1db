import type { Bridge } from '../bridge/api.ts'

declare global {
  interface Window {
    /** The door to the main process. Absent in a page that was opened outside the program. */
    palvorin?: Bridge
  }
}
