import { useId, useState } from 'react'
import type { ScreenSource } from '../../../../bridge/records.ts'
import { isScreenId, type ShareOptions, type ShareSettings } from '../../../domains/calls/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { QualityButton } from './QualityButton.tsx'
import { startingQuality } from './quality.ts'
import styles from './ScreenPicker.module.css'
import { ShareSummary } from './ShareSummary.tsx'
import { SoundChoices } from './SoundChoices.tsx'
import { LiveBadge, SourceBrowser, Thumbnail } from './SourceBrowser.tsx'
import { defaultAudioFor, type Sounds } from './sound.ts'
import { useOffers } from './use-offers.ts'

interface ScreenPickerProps {
  /** The live share, while there is one. */
  initial?: ShareSettings
  onConfirm(sourceId: string, options: ShareOptions): void
  onCancel(): void
}

export function ScreenPicker({ initial, onConfirm, onCancel }: ScreenPickerProps) {
  const offers = useOffers()
  const liveId = initial?.sourceId
  const [selectedId, setSelectedId] = useState(liveId)
  /** Null until the person changes them: a source brings its own, also when that turns out later to be possible. */
  const [ownSounds, setSounds] = useState<Sounds | null>(initial?.audio ?? null)
  const [quality, setQuality] = useState(() => startingQuality(initial))
  const summaryId = useId()
  const sources = offers.sources ?? []
  const selected = sources.find(({ id }) => id === selectedId)
  const sounds = ownSounds ?? (selected && offers.soundAvailable ? defaultAudioFor(selected) : [])
  const keepsLive = liveId !== undefined && selectedId === liveId
  const switching = liveId !== undefined && !keepsLive
  const title = initial ? 'Change what you share' : 'Share your screen'
  const confirmText = (switching && 'Switch') || (keepsLive && 'Update') || 'Share'

  function select(source: ScreenSource) {
    if (source.id === selectedId) return
    setSelectedId(source.id)
    setSounds(null)
  }

  function confirm() {
    const { width, height } = quality.resolution
    if (selectedId)
      onConfirm(selectedId, { audio: sounds, maxWidth: width, maxHeight: height, maxFrameRate: quality.fps })
  }

  const head = <Head title={title} live={liveId !== undefined} name={sources.find(({ id }) => id === liveId)?.name} />
  return (
    <Modal ariaLabel={title} title={head} className={styles.picker} onClose={onCancel}>
      <div className={styles.columns}>
        <SourceBrowser offers={offers} selectedId={selectedId} liveId={liveId} onSelect={select} />
        <section aria-label="Your share" className={styles.side}>
          <h3>{switching ? 'Switching to' : 'Your share'}</h3>
          <Preview source={selected} absent={keepsLive ? 'Live now' : 'Pick a screen or window on the left'} />
          <SoundChoices offers={offers} source={selected} keepsLive={keepsLive} sounds={sounds} onChange={setSounds} />
        </section>
      </div>
      <footer>
        <p id={summaryId} aria-live="polite" className={styles.summary}>
          <ShareSummary sources={sources} selectedId={selectedId} liveId={liveId} sounds={sounds} />
        </p>
        <QualityButton quality={quality} onChange={setQuality} />
        <Button onClick={() => onCancel()}>Cancel</Button>
        <Button variant="primary" disabled={!selectedId} aria-describedby={summaryId} onClick={confirm}>
          {confirmText}
        </Button>
      </footer>
    </Modal>
  )
}

const Head = ({ title, live, name }: { title: string; live: boolean; name?: string }) => (
  <span className={styles.head}>
    {title}
    {live && <LiveBadge>Live</LiveBadge>}
    {name && (
      <b className="cut" title={name}>
        {name}
      </b>
    )}
  </span>
)

function Preview({ source, absent }: { source?: ScreenSource; absent: string }) {
  if (!source) return <p className={styles.thumbnail}>{absent}</p>
  return (
    <>
      <Thumbnail key={source.id} source={source} />
      <p className={styles.chosen}>
        <span className="cut" title={source.name}>
          {source.name}
        </span>
        <span className="chip">{isScreenId(source.id) ? 'Whole screen' : 'Window'}</span>
      </p>
    </>
  )
}
