// Which tiles a call has, and in which order.

import { isolate } from '../../../shared/bidi.ts'
import type { Sharing } from '../../../shared/frames/room.ts'
import { type CallParticipant, type PeopleSource, peerAvatar, supportsTwoVideo } from '../../domains/calls/index.ts'
import { resolveAvatarGrad } from '../../ground/ui/identity/index.ts'

export const SELF = 'self'
const SCREEN_PREFIX = 'screen:'

/** Flat, so that two tiles are the same when their fields are. */
export interface CallTile {
  id: string
  /** The person: `SELF`, or the member's id. */
  pid: string
  name: string
  personName: string
  stream: MediaStream | null
  /** The live picture, unless the camera is off. */
  videoTrack: MediaStreamTrack | null
  /** Changes with the stream's audio tracks, which come and go inside the same stream. */
  audioTrackIds: string
  videoOff: boolean
  micOff: boolean
  isSelf: boolean
  isScreen: boolean
  sharing: Sharing
  reconnecting: boolean
  /** The tile shows a member's shared screen, and is where it is controlled. */
  controlSurface: boolean
  avatarUrl?: string
  accent: string
}

interface OwnMedia {
  name: string
  stream: MediaStream | null
  screenStream: MediaStream | null
  camOn: boolean
  micOn: boolean
}

export const screenTileId = (pid: string) => SCREEN_PREFIX + pid

export const participantOf = (tileId: string) =>
  tileId.startsWith(SCREEN_PREFIX) ? tileId.slice(SCREEN_PREFIX.length) : tileId

const screenTileName = (name: string) => `${isolate(name)}’s screen`

function mediaOf(stream: MediaStream | null, videoOff: boolean) {
  const track = stream?.getVideoTracks()[0]
  return {
    stream,
    videoOff,
    videoTrack: !videoOff && track?.readyState === 'live' ? track : null,
    audioTrackIds: (stream?.getAudioTracks() ?? []).map(({ id }) => id).join(),
  }
}

function withScreenTile(camera: CallTile, screenStream: MediaStream | null): CallTile[] {
  if (!screenStream) return [camera]
  const screen = { id: screenTileId(camera.pid), name: screenTileName(camera.name), micOff: false, isScreen: true }
  return [camera, { ...camera, ...screen, ...mediaOf(screenStream, false), controlSurface: !camera.isSelf }]
}

function ownTiles(own: OwnMedia, people: PeopleSource): CallTile[] {
  const { accent, seed, avatarUrl } = peerAvatar(people.self?.id, own.name, people)
  const camera: CallTile = {
    id: SELF,
    pid: SELF,
    name: own.name,
    personName: own.name,
    ...mediaOf(own.stream, !own.camOn),
    micOff: !own.micOn,
    isSelf: true,
    isScreen: false,
    sharing: null,
    reconnecting: false,
    controlSurface: false,
    avatarUrl,
    accent: resolveAvatarGrad(accent, seed),
  }
  return withScreenTile(camera, own.screenStream)
}

function memberTiles(member: CallParticipant, people: PeopleSource): CallTile[] {
  const { id, sharing, connState } = member
  const screenStream = sharing && member.screenStream
  // An older client sends its screen in place of its camera.
  const legacyShareHere = sharing !== null && !screenStream && !supportsTwoVideo(member.protocol)
  const found = peerAvatar(member.userId, member.name, people)
  const name = found.name || member.name
  const camera: CallTile = {
    id,
    pid: id,
    name,
    personName: name,
    ...mediaOf(member.stream, member.videoOff && !legacyShareHere),
    micOff: member.micOff,
    isSelf: false,
    isScreen: false,
    sharing,
    reconnecting: connState === 'disconnected' || connState === 'failed',
    controlSurface: legacyShareHere,
    avatarUrl: found.avatarUrl,
    accent: resolveAvatarGrad(found.accent, found.seed),
  }
  return withScreenTile(camera, screenStream)
}

export const buildTiles = (own: OwnMedia, members: Iterable<CallParticipant>, people: PeopleSource): CallTile[] => [
  ...ownTiles(own, people),
  ...[...members].flatMap((member) => memberTiles(member, people)),
]
