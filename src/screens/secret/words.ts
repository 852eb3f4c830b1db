import { secretPaneText } from '../../domains/secret/index.ts'

export const HERE = 'computer'
export const PANE = secretPaneText(HERE)
