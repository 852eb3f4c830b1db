// The heavy part, which `loadCryptography` brings in at the first row or send.
export { hkIdOf } from '../../../../shared/secret/keys.ts'
export { sealHkWrap } from '../../../../shared/secret/message/content-key.ts'
export { openMessage } from '../../../../shared/secret/message/open-message.ts'
export { sealMessage } from '../../../../shared/secret/message/seal-message.ts'
export { ctHashB64, envelopeDigest } from '../../../../shared/secret/message/signature.ts'
