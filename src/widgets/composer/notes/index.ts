export * from './NoteControls.tsx'
export { type NotesHost, useNotes } from './use-notes.ts'
