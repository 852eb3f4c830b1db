import { SCREEN_AUDIO_MAX_BPS } from './encoding.ts'

const OPUS_PARAMETERS = { stereo: 1, 'sprop-stereo': 1, maxaveragebitrate: SCREEN_AUDIO_MAX_BPS }

/** H264 is decoded in hardware, which lets many cameras play at once. Returns null when there is none. */
export function orderVideoCodecsPreferringH264(codecs: readonly RTCRtpCodec[] | null): RTCRtpCodec[] | null {
  const isH264 = ({ mimeType }: RTCRtpCodec) => mimeType.toLowerCase() === 'video/h264'
  return codecs?.some(isH264) ? [...codecs.filter(isH264), ...codecs.filter((codec) => !isH264(codec))] : null
}

function videoCodecCapabilities(): RTCRtpCodec[] | null {
  try {
    const received = RTCRtpReceiver.getCapabilities('video')?.codecs
    return received?.length ? received : (RTCRtpSender.getCapabilities('video')?.codecs ?? null)
  } catch {
    return null
  }
}

function takesOrder(transceiver: RTCRtpTransceiver, codecs: RTCRtpCodec[]): boolean {
  try {
    transceiver.setCodecPreferences(codecs)
    return true
  } catch {
    return false
  }
}

export class VideoCodecPreference {
  /** Undefined until first needed; null leaves the stack's own order. */
  private ordered?: RTCRtpCodec[] | null
  private warned = false

  applyTo(pc: RTCPeerConnection): void {
    if (this.ordered === undefined) {
      this.ordered = orderVideoCodecsPreferringH264(videoCodecCapabilities())
      console.info(`[mesh] video codec preference: ${this.ordered ? 'H264-first' : 'default (no H264 offered)'}`)
    }
    const { ordered } = this
    if (!ordered) return
    const video = pc.getTransceivers().filter(({ receiver }) => receiver.track.kind === 'video')
    const took = video.filter((transceiver) => takesOrder(transceiver, ordered))
    if (video.length === 0 || took.length > 0 || this.warned) return
    this.warned = true
    console.warn('[mesh] setCodecPreferences applied to no video transceiver — H264 preference not in effect')
  }
}

function withParameter(list: string, [name, value]: [string, number]): string {
  const present = new RegExp(`(^|;\\s*)${name}=[^;]*`)
  return present.test(list) ? list.replace(present, `$1${name}=${value}`) : `${list};${name}=${value}`
}

/** Without this, shared music would arrive in mono and at the bit rate of speech. */
export function enableOpusStereo(sdp: string): string {
  const lines = sdp.split('\r\n')
  const opus = new Set(lines.flatMap((line) => /^a=rtpmap:(\d+) opus\/48000\b/i.exec(line)?.[1] ?? []))
  const rewrite = (line: string) => {
    const [, payload = '', list = ''] = /^a=fmtp:(\d+) (.*)$/.exec(line) ?? []
    return opus.has(payload) ? `a=fmtp:${payload} ${Object.entries(OPUS_PARAMETERS).reduce(withParameter, list)}` : line
  }
  return lines.map(rewrite).join('\r\n')
}
