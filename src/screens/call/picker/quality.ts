/*
 * Holds the resolutions, frame rates and presets on offer, and turns the limits of a running share
 * back into one of them. Presets and `RESOLUTIONS` share the same resolution objects, because the
 * lookup compares them by identity.
 */
import type { ShareSettings } from '../../../domains/calls/index.ts'

const HD = { label: '720p', width: 1280, height: 720 }
const FULL_HD = { label: '1080p', width: 1920, height: 1080 }
const QUAD_HD = { label: '1440p', width: 2560, height: 1440 }

export const RESOLUTIONS = [HD, FULL_HD, QUAD_HD, { label: '4K', width: 3840, height: 2160 }]
export const FRAMERATES = [15, 30, 60]

export const PRESETS = [
  { id: 'smooth', label: 'Smooth', resolution: HD, fps: 60, hint: 'For games and video' },
  { id: 'balanced', label: 'Balanced', resolution: FULL_HD, fps: 30, hint: 'Good for most things' },
  { id: 'sharp', label: 'Sharp', resolution: QUAD_HD, fps: 30, hint: 'Small text stays readable' },
]
export const CUSTOM = { id: 'custom', label: 'Custom' }

export interface Quality {
  /** A preset's, or that of `CUSTOM`. */
  id: string
  label: string
  resolution: typeof HD
  fps: number
}

/**
 * An unlisted height, or none, gives 1080p.
 */
export const resolutionOf = (height: number | undefined) =>
  RESOLUTIONS.find((known) => known.height === height) ?? FULL_HD

/**
 * Without a live share this is 1080p at 30, which is Balanced. A height of 1440 at 30 gives Sharp,
 * while 1440 at 60 matches no preset and becomes Custom with those values.
 */
export function startingQuality(live: ShareSettings | undefined): Quality {
  const resolution = resolutionOf(live?.maxHeight)
  const fps = live?.maxFrameRate ?? 30
  return (
    PRESETS.find((preset) => preset.resolution === resolution && preset.fps === fps) ?? { ...CUSTOM, resolution, fps }
  )
}

export const qualityText = ({ label, resolution, fps }: Quality) => `${label} · ${resolution.label} ${fps}`
