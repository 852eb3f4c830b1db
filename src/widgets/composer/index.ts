export { MessageComposer } from './MessageComposer.tsx'
