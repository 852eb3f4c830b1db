/*
 * Draws the current picture with its buttons and leaves choosing, cropping and uploading to
 * `useAvatarPicker`, whose `node` must be rendered for the file input and the dialog to exist. An
 * error is shown under the buttons only while the dialog is closed, because the open dialog shows
 * the same one itself.
 */
import Trash from 'lucide-react/icons/trash-2'
import Upload from 'lucide-react/icons/upload'
import { type ReactNode, useRef } from 'react'
import { Button } from '../../../ground/ui/controls/index.ts'
import { ErrorNote } from './AvatarCropModal.tsx'
import styles from './picture.module.css'
import { type AvatarPickerOptions, useAvatarPicker } from './use-avatar-picker.tsx'

interface PictureFieldProps extends AvatarPickerOptions {
  /**
   * Decides the wording of the first button and whether there is a Remove button at all.
   */
  hasPicture: boolean
  onRemove(): void
  /** The avatar as it is now. */
  children: ReactNode
}

/** A profile picture or a community's icon, with the buttons that change and remove it. */
export function PictureField({ hasPicture, onRemove, children, ...options }: PictureFieldProps) {
  const picker = useAvatarPicker(options)
  const pickButton = useRef<HTMLButtonElement>(null)

  function remove() {
    // This button goes with the picture.
    pickButton.current?.focus()
    // Called after the focus has moved: once the parent clears `hasPicture`, the Remove button
    // unmounts, and focus still on it would be lost to the page.
    onRemove()
  }

  return (
    <div className={styles.field}>
      {children}
      <div className={styles.buttons}>
        <Button ref={pickButton} unavailable={picker.busy} onClick={picker.pick}>
          <Upload className="icon s" aria-hidden />
          {picker.busyLabel ?? (hasPicture ? 'Change picture' : 'Upload picture')}
        </Button>
        {hasPicture && (
          <Button variant="ghost" disabled={picker.busy} onClick={remove}>
            <Trash className="icon s" aria-hidden />
            Remove
          </Button>
        )}
      </div>
      {!picker.open && <ErrorNote error={picker.error} />}
      {picker.node}
    </div>
  )
}
