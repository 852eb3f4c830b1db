/*
 * Edits a single name in place. The caller supplies bodyOf, which turns the new name into the
 * frame to send, so the editor needs no knowledge of what it renames. The write receives onClose
 * as its callback, and Cancel calls it directly.
 */
import { type ReactNode, type Ref, useState } from 'react'
import type { HolidayWrite } from '../../../../shared/frames/index.ts'
import { useHolidayWrite } from '../../../domains/time/index.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { FieldLine, InlineEditor, onEnter } from '../common/index.ts'
import { PrimaryButton, WriteFeedback } from './feedback.tsx'

interface RenameEditorProps {
  communityId: string
  name: string
  maxLength: number
  lead?: ReactNode
  fieldRef: Ref<HTMLInputElement>
  bodyOf(name: string): HolidayWrite
  onClose(): void
}

export function RenameEditor({ communityId, name, maxLength, lead, fieldRef, bodyOf, onClose }: RenameEditorProps) {
  const w = useHolidayWrite(communityId, onClose)
  const [typed, setTyped] = useState(name)
  // With the name "Easter", both an empty field and "Easter " keep Save off, since the text is
  // trimmed before comparing.
  const disabled = ['', name].includes(typed.trim())
  // Enter in the field calls this without going through the button, so the check is needed here
  // too.
  const save = () => disabled || w.send(bodyOf(typed.trim()))
  const cancel = () => w.busy || onClose()
  return (
    <InlineEditor label={`Rename ${name}`} onCancel={cancel}>
      <FieldLine>
        {lead}
        <Field
          ref={fieldRef}
          labelHidden
          label={`New name for ${name}`}
          maxLength={maxLength}
          readOnly={w.busy}
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value)
            // An error or impact on show belongs to the text sent before, so typing clears it.
            w.reset()
          }}
          onKeyDown={onEnter(save)}
        />
        <Button type="button" variant="ghost" unavailable={w.busy} onClick={cancel}>
          Cancel
        </Button>
        <PrimaryButton w={w} label="Save" disabled={disabled} onSubmit={save} />
      </FieldLine>
      <WriteFeedback w={w} />
    </InlineEditor>
  )
}
