import { Fragment, type ReactNode } from 'react'
import type { ScreenSource } from '../../../../bridge/records.ts'
import { audioKey, audioLabel, defaultAudioFor, isChosen, type Sounds } from './sound.ts'

interface ShareSummaryProps {
  sources: readonly ScreenSource[]
  selectedId: string | undefined
  /** Set while a share is live. */
  liveId: string | undefined
  sounds: Sounds
}

const named = (name: string) => (
  <b>
    <bdi>{name}</bdi>
  </b>
)

function joinAnd(items: { key: string; words: ReactNode }[]) {
  const before = (at: number) => (at === items.length - 1 ? ' and ' : ', ')
  return items.map(({ key, words }, at) => (
    <Fragment key={key}>
      {at > 0 && before(at)}
      {words}
    </Fragment>
  ))
}

function soundTail(sounds: Sounds, selectedId: string): ReactNode {
  if (sounds.length === 0) return ', picture only'
  const own = defaultAudioFor({ id: selectedId, name: '' })
  const parts = sounds.map((sound) => {
    const other = sound.kind === 'screen' ? 'all your computer’s sound' : named(audioLabel(sound))
    return { key: audioKey(sound), words: isChosen(own, sound) ? 'its sound' : other }
  })
  return <> with {joinAnd(parts)}</>
}

/** One sentence that says what the confirm button will do. */
export function ShareSummary({ sources, selectedId, liveId, sounds }: ShareSummaryProps) {
  const nameOf = (wanted: string) => sources.find(({ id }) => id === wanted)?.name
  const name = selectedId && nameOf(selectedId)
  if (!selectedId || (name === undefined && selectedId !== liveId)) {
    return liveId ? 'Pick what to share instead.' : 'Pick a screen or window to share.'
  }
  const what = (
    <>
      {name === undefined ? 'what you share now' : named(name)}
      {soundTail(sounds, selectedId)}.
    </>
  )
  if (!liveId) return <>Share {what}</>
  if (liveId === selectedId) return <>Keep sharing {what}</>
  const liveName = nameOf(liveId)
  return (
    <>
      Switch from {liveName === undefined ? 'your current share' : named(liveName)} to {what} People see the change at
      once.
    </>
  )
}
