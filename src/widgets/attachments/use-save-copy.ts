import { SAVE_FAILED_TEXT } from '../../domains/media/index.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'

/** Follows an export: a cancelled dialog says nothing, a copy that couldn't be written does. */
export function useSaveCopy(): (exporting: Promise<boolean>) => void {
  const toast = useToast()
  return (exporting) => void exporting.catch(() => toast(SAVE_FAILED_TEXT, 'error'))
}
