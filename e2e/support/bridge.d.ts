import type { Bridge } from '../../bridge/api.ts'

declare global {
  /** For what a test evaluates in a client's page, which always has it. */
  const palvorin: Bridge
}
