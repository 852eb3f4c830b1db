import { type SealRefusal, secretThreadText } from '../../../domains/secret/index.ts'

export const TEXT = secretThreadText('computer')

export const refusalText = (refusal: SealRefusal, name: string, failed = TEXT.sendFailed): string =>
  refusal === 'failed' ? failed : TEXT.block(refusal, name)
