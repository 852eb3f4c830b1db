export { AppContextMenuProvider } from './AppContextMenuProvider.tsx'
