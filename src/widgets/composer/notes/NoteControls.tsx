import ArrowUp from 'lucide-react/icons/arrow-up'
import CircleDot from 'lucide-react/icons/circle-dot'
import Mic from 'lucide-react/icons/mic'
import Webcam from 'lucide-react/icons/webcam'
import type { ComponentProps, ReactNode } from 'react'
import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { LazyIsland } from '../../../ground/ui/panes/index.ts'
import styles from './notes.module.css'
import { notePress } from './press.ts'
import type { Notes } from './use-notes.ts'

const NoteRecordingBar = lazyScreen(async () => (await import('./NoteRecordingBar.tsx')).NoteRecordingBar)

/** The first child of the input row. */
export const RecordingBar = ({ notes: { recorder, busyWith } }: { notes: Notes }) =>
  busyWith && (
    <div className={styles.lead}>
      <LazyIsland onFail={recorder.keep}>
        <NoteRecordingBar recorder={recorder.state} onCancel={recorder.cancel} />
      </LazyIsland>
    </div>
  )

export const VideoNoteButton = ({ notes }: { notes: Notes }) =>
  notes.offersVideo && (
    <IconButton
      icon={Webcam}
      label="Record a video note"
      title="Record a video note — click, or hold to record while pressed"
      {...notePress(notes.recorder, 'videonote')}
    />
  )

function slotButton({ recorder, busyWith, isHandsFree, offersVoice }: Notes): ComponentProps<typeof IconButton> | null {
  if (isHandsFree) {
    const label = `Send ${busyWith === 'voice' ? 'voice' : 'video'} note`
    return { icon: ArrowUp, label, title: 'Send (Enter)', className: styles.send, onClick: recorder.send }
  }
  if (busyWith)
    return {
      icon: busyWith === 'voice' ? Mic : CircleDot,
      label: 'Recording — release to send',
      className: styles.held,
    }
  if (!offersVoice) return null
  const title = 'Click to record a voice note · hold to talk'
  return { icon: Mic, label: 'Record a voice note', title, ...notePress(recorder, 'voice') }
}

/** The row's last button. It is one element from the press to the send; `children` is the ordinary send button. */
export function SendSlot({ notes, children }: { notes: Notes; children: ReactNode }) {
  const button = slotButton(notes)
  return button ? (
    <IconButton {...button} ref={notes.slot} className={classNames(styles.slot, button.className)} />
  ) : (
    children
  )
}
