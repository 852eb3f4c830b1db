/** What a document is told before anything else runs in it. */
export interface PageSetup {
  address: string
  headless: boolean
  platform: string
  argv: string[]
  /** The program listens for keys. */
  reportsKeys: boolean
}

/** Served beside the program's own files: a page's worker must come from the page's origin. */
export const PORT_EXCHANGE = '/--port-exchange.js'

export interface PortEnd {
  channel: string
  side: 1 | 2
}

export interface RightClick {
  x: number
  y: number
  selectionText: string
  isEditable: boolean
  canEditRichly: boolean
  canUndo: boolean
  canRedo: boolean
  canSelectAll: boolean
  isPassword: boolean
  linkURL: string
  image: { url: string; loaded: boolean } | null
}

export type MediaType = 'audio' | 'video'

export type Question =
  | { about: 'invoke'; channel: string; args: unknown[] }
  | { about: 'permission'; permission: string; mediaTypes?: MediaType[] }
  | { about: 'permission-check'; permission: string }
  | { about: 'display-media'; audio: boolean }
  | { about: 'clipboard'; write?: string }

export type FromPage =
  | { kind: 'began' | 'moved'; url: string }
  | { kind: 'loaded' }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'ask'; id: number; question: Question }
  | { kind: 'theme-color'; color: string | null }
  | { kind: 'open'; url: string }
  | { kind: 'key'; key: string }
  | { kind: 'right-click'; click: RightClick }
  | { kind: 'focus'; focused: boolean }

export type ToPage =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'refusal'; id: number; message: string }
  | { kind: 'push'; channel: string; args: unknown[]; ports: PortEnd[] }
  | { kind: 'focus'; focused: boolean }
