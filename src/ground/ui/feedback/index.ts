export type { ConfirmAnswer, ConfirmOptions } from './ConfirmDialog.tsx'
export { type Ask, type Confirm, ConfirmProvider, useAsk, useConfirm, useDismissQuestion } from './ConfirmProvider.tsx'
export { type ShowToast, ToastProvider, useDismissAccountToasts, useDismissToasts, useToast } from './ToastProvider.tsx'
export type { ToastKind, ToastOptions } from './toasts.ts'
