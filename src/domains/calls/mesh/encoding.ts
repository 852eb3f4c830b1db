// Every member gets its own copy of each track, so one upload budget is divided among them.

export interface ScreenDims {
  h: number
  fps: number
}

interface VideoEncodingPlan {
  maxBitrate?: number
  scaleResolutionDownBy: number
  degradationPreference?: 'maintain-resolution'
}

export const SCREEN_AUDIO_MAX_BPS = 128_000
const BASE_FPS = 30
const VIDEO_CEILING_BY_HEIGHT = [
  { upTo: 720, bps: 2_500_000 },
  { upTo: 1080, bps: 4_000_000 },
  { upTo: 1440, bps: 6_000_000 },
  { upTo: 2160, bps: 8_000_000 },
]
const VIDEO_CEILING_MAX_BPS = 10_000_000
const VIDEO_CEILING_MIN_BPS = 600_000
const CAMERA_MIN_BPS = 200_000
const CAMERA_WHILE_SHARING_CEILING_BPS = 1_500_000
const CAMERA_WHILE_SHARING_SCALE = 2

function baseVideoCeiling({ h, fps }: ScreenDims): number {
  const base = VIDEO_CEILING_BY_HEIGHT.find(({ upTo }) => h <= upTo)?.bps ?? VIDEO_CEILING_MAX_BPS
  return Math.min(VIDEO_CEILING_MAX_BPS, Math.round(base * Math.max(1, (fps || BASE_FPS) / BASE_FPS)))
}

const dividedDownTo = (floor: number) => (base: number, peerCount: number) =>
  Math.min(base, Math.max(floor, Math.round(base / Math.max(1, peerCount))))

const perSenderVideoCeiling = dividedDownTo(VIDEO_CEILING_MIN_BPS)
const perSenderCameraCeiling = dividedDownTo(CAMERA_MIN_BPS)

function cameraScaleForPeers(peerCount: number): number {
  if (peerCount <= 1) return 1
  return peerCount === 2 ? 1.5 : 2
}

interface VideoSituation {
  isScreen: boolean
  screenDims?: ScreenDims
  peerCount: number
  cameraCeilingBps?: number
}

export function computeVideoEncoding(situation: VideoSituation): VideoEncodingPlan {
  const { isScreen, screenDims, peerCount, cameraCeilingBps } = situation
  if (!screenDims) {
    const maxBitrate = cameraCeilingBps && perSenderCameraCeiling(cameraCeilingBps, peerCount)
    return { maxBitrate, scaleResolutionDownBy: cameraScaleForPeers(peerCount) }
  }
  if (isScreen) {
    const maxBitrate = perSenderVideoCeiling(baseVideoCeiling(screenDims), peerCount)
    return { maxBitrate, scaleResolutionDownBy: 1, degradationPreference: 'maintain-resolution' }
  }
  const maxBitrate = cameraCeilingBps
    ? perSenderCameraCeiling(Math.min(CAMERA_WHILE_SHARING_CEILING_BPS, cameraCeilingBps), peerCount)
    : perSenderVideoCeiling(CAMERA_WHILE_SHARING_CEILING_BPS, peerCount)
  return { maxBitrate, scaleResolutionDownBy: CAMERA_WHILE_SHARING_SCALE }
}

async function setParameters(
  sender: RTCRtpSender,
  first: RTCRtpEncodingParameters,
  general?: Pick<RTCRtpSendParameters, 'degradationPreference'>,
) {
  try {
    const parameters = sender.getParameters()
    const [held, ...others] = parameters.encodings
    await sender.setParameters({ ...parameters, ...general, encodings: [{ ...held, ...first }, ...others] })
  } catch {
    // The sender goes on as it was: a missed ceiling must not cost the picture.
  }
}

export const applyVideoEncoding = (sender: RTCRtpSender, plan: VideoEncodingPlan) =>
  setParameters(
    sender,
    { maxBitrate: plan.maxBitrate, scaleResolutionDownBy: plan.scaleResolutionDownBy },
    { degradationPreference: plan.degradationPreference },
  )

export const setSenderMaxBitrate = (sender: RTCRtpSender, maxBitrate: number) => setParameters(sender, { maxBitrate })
