export * from './emoji-picker.ts'
