export interface AudioListener {
  /** The duration may be unknown or infinite. */
  time(positionSec: number, durationSec: number): void
  ended(): void
  error(): void
}

export interface AudioEngine {
  /** Both resolve once sound plays, and reject when it can't. */
  play(src: string, atSec: number, rate: number): Promise<void>
  resume(): Promise<void>
  pause(): void
  seek(sec: number): void
  setRate(rate: number): void
  stop(): void
  setListener(listener: AudioListener): void
}

function createElement(listener: () => AudioListener | undefined): HTMLAudioElement {
  const audio = new Audio()
  const tellTime = () => listener()?.time(audio.currentTime, audio.duration)
  audio.preload = 'auto'
  audio.preservesPitch = true
  audio.addEventListener('timeupdate', tellTime)
  audio.addEventListener('loadedmetadata', tellTime)
  audio.addEventListener('ended', () => listener()?.ended())
  audio.addEventListener('error', () => audio.hasAttribute('src') && listener()?.error())
  return audio
}

async function metadataOrEnd(audio: HTMLAudioElement) {
  const done = new AbortController()
  await new Promise((resolve) => {
    for (const type of ['loadedmetadata', 'error', 'emptied'])
      audio.addEventListener(type, resolve, { signal: done.signal })
  })
  done.abort()
}

/** One audio element, made at the first note and used for all of them. */
export function audioEngine(): AudioEngine {
  let audio: HTMLAudioElement | undefined
  let listener: AudioListener | undefined

  function setRate(rate: number) {
    if (!audio) return
    audio.defaultPlaybackRate = rate // loading a source goes back to this one
    audio.playbackRate = rate
  }

  return {
    async play(src, atSec, rate) {
      audio ??= createElement(() => listener)
      audio.src = src
      setRate(rate)
      if (atSec > 0) {
        await metadataOrEnd(audio)
        if (audio.getAttribute('src') !== src) return
        audio.currentTime = atSec
      }
      await audio.play()
    },
    resume: async () => audio?.play(),
    pause: () => audio?.pause(),
    seek(sec) {
      if (audio) audio.currentTime = sec
    },
    setRate,
    stop() {
      audio?.pause()
      audio?.removeAttribute('src')
      audio?.load() // drops what was buffered
    },
    setListener(next) {
      listener = next
    },
  }
}
