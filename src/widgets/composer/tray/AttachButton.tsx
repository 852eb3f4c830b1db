import Paperclip from 'lucide-react/icons/paperclip'
import { useRef } from 'react'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { keepFocus } from '../FormatToolbar.tsx'
import styles from './Tray.module.css'
import type { ComposerAttach } from './types.ts'

const LABEL = 'Attach a file'

export function AttachButton({
  onFiles,
  disabled,
  title = LABEL,
  refused,
  onChosen,
}: ComposerAttach & { onChosen(): void }) {
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton
        icon={Paperclip}
        label={LABEL}
        title={title}
        className={classNames(styles.attach, refused && styles.refused)}
        disabled={disabled}
        onMouseDown={keepFocus}
        onClick={() => (refused ? onFiles([]) : chooser.current?.click())}
      />
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget: input }) => {
          const files = [...(input.files ?? [])]
          input.value = '' // so that the same file can be chosen again
          if (files.length > 0) onFiles(files)
          onChosen()
        }}
      />
    </>
  )
}
