// Calls over real connections: what each member sends is decoded and recognised at the other end.
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { systemClock } from '../../../../shared/clock.ts'
import { createRoom } from './room.ts'
import { type Colour, colourOf, picture, pitchOf, tone } from './test-media.ts'
import { testRelay } from './test-relay.ts'

type Relay = ReturnType<typeof testRelay>
type Member = ReturnType<typeof enter>

// Without permission to use a microphone, the page's addresses are hidden behind names that need a network.
beforeAll(async () => {
  // The stream stays open for all tests. Vitest runs the returned function after the last one.
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  vi.spyOn(console, 'info').mockImplementation(() => {})
  return () => stream.getTracks()[0]?.stop()
})

/**
 * Joins one member through the relay, with name and client id alike. There are no ICE servers, so
 * the connections have to work with the page's own addresses.
 */
function enter(relay: Relay, name: string, own: { mic?: number; camera?: Colour } = {}) {
  const heard = { toast: vi.fn(), onControlInput: vi.fn(), onControlRevoke: vi.fn() }
  const room = createRoom({
    getIceServers: () => [],
    getSessionId: () => 's',
    toast: heard.toast,
    cue() {},
    onRejected() {},
    control: heard,
    environment: { clock: systemClock, openSocket: relay.openSocket },
  })
  // A member without a microphone or camera leaves undefined in the list, which `track || []`
  // drops.
  const tracks = [own.mic && tone(own.mic), own.camera && picture(own.camera)].flatMap((track) => track || [])
  room.connect('ws://relay')
  room.join({ room: 'r', name, clientId: name, localStream: new MediaStream(tracks) })
  // The reset also runs after a failed test, so that no member lives on into the next one.
  onTestFinished(room.reset)
  // The tests keep using this one mesh, also after the member's socket was cut.
  const mesh = room.mesh()
  if (!mesh) throw new Error('no mesh')
  return { name, room, mesh, ...heard }
}

/**
 * What `member` gets from the other at this moment. The search goes by name, since a reconnect
 * changes the peer id. Undefined means that there is no entry or stream, and an empty string means
 * a stream without such a track.
 */
function received({ room, mesh }: Member, { name }: Member) {
  const entry = [...room.state.get().participants.values()].find((member) => member.name === name)
  // Several tracks of one kind would read like "400,400", so a track that arrives twice fails the
  // match too.
  const pitch = (kind: string) =>
    entry?.stream
      ?.getAudioTracks()
      .filter((track) => mesh.getRemoteAudioKind(entry.id, track) === kind)
      .map(pitchOf)
      .join()
  const colour = (stream?: MediaStream | null) => stream?.getVideoTracks().map(colourOf).join()
  return {
    mic: pitch('mic'),
    sound: pitch('screen'),
    camera: colour(entry?.stream),
    screen: colour(entry?.screenStream),
  }
}

/**
 * Polls, since media arrives some time after the signalling. Kinds that `media` leaves out are not
 * checked.
 */
const gets = (member: Member, from: Member, media: Partial<ReturnType<typeof received>>) =>
  expect.poll(() => received(member, from)).toMatchObject(media)

/**
 * Expects exactly one peer, so it fits only calls between two.
 */
const connected = (member: Member) =>
  expect.poll(() => member.mesh.getPeerStates().map(({ conn }) => conn)).toEqual(['connected'])

const share = ({ mesh }: Member, colour: Colour, pitch: number) =>
  Promise.all([mesh.setScreenVideo(picture(colour)), mesh.setScreenAudio(tone(pitch))])

// The relay hands out the ids in the order of joining. Reversing them gives the first member the
// other role when two offers collide. The second to join is "b" both ways, and the third id goes
// to a newcomer or to someone who reconnects.
describe.each([
  ['polite', ['a', 'b', 'c']],
  ['impolite', ['c', 'b', 'a']],
])('when the first to join is %s', (_, ids) => {
  test('three members see and hear each other, and one who leaves is gone', async () => {
    const relay = testRelay([...ids])
    const ada = enter(relay, 'Ada', { mic: 400, camera: 'red' })
    const ben = enter(relay, 'Ben', { mic: 700, camera: 'lime' })
    // Cy comes only after these two are connected, and so joins a call that is already running.
    await gets(ben, ada, { mic: '400', camera: 'red' })
    const cy = enter(relay, 'Cy', { mic: 1000, camera: 'blue' })
    for (const other of [ben, cy]) await gets(other, ada, { mic: '400', camera: 'red' })
    for (const other of [ada, cy]) await gets(other, ben, { mic: '700', camera: 'lime' })
    for (const other of [ada, ben]) await gets(other, cy, { mic: '1000', camera: 'blue' })
    // "b" is Ben in both orders of the ids.
    await expect.poll(() => ada.room.quality.get().b?.kbps).toBeGreaterThan(0)
    expect(await ada.mesh.cameraSourceFrames()).toBeGreaterThan(0)

    cy.room.reset()
    await expect.poll(() => [...ada.room.state.get().participants.keys()]).toEqual(['b'])
  })

  test('members who came with nothing switch everything on at the same moment', async () => {
    const relay = testRelay([...ids])
    const [ada, ben] = [enter(relay, 'Ada'), enter(relay, 'Ben')]
    // The connection stands before anything is switched on, so every track below has to be added
    // to a running one.
    await connected(ada)
    const switchOn = ({ mesh }: Member, pitch: number, colour: Colour) =>
      Promise.all([mesh.setMicTrack(tone(pitch)), mesh.setOutboundVideo(picture(colour))])
    // Both ends change their tracks at once, so that their offers can cross. None of the eight
    // tracks may get lost or arrive as another kind.
    await Promise.all([
      switchOn(ada, 400, 'red'),
      switchOn(ben, 700, 'lime'),
      share(ada, 'blue', 1500),
      share(ben, 'red', 2000),
    ])
    await gets(ben, ada, { mic: '400', camera: 'red', screen: 'blue', sound: '1500' })
    await gets(ada, ben, { mic: '700', camera: 'lime', screen: 'red', sound: '2000' })

    // Without a microphone the receiver's track remains and is silent, which reads as '0' and not
    // as an empty string. The sound of the share must go on meanwhile.
    await ada.mesh.setMicTrack(null)
    await gets(ben, ada, { mic: '0', sound: '1500' })
    await ada.mesh.setMicTrack(tone(900))
    await gets(ben, ada, { mic: '900' })
  })

  test('a newcomer gets a running share as a share, from someone without camera or microphone', async () => {
    const relay = testRelay([...ids])
    const ada = enter(relay, 'Ada')
    // The share starts before anyone else is there, so Ben can learn of it only by joining.
    await share(ada, 'blue', 1500)
    const ben = enter(relay, 'Ben', { mic: 700 })
    // The empty camera shows that the shared picture did not land in the stream for the camera.
    await gets(ben, ada, { screen: 'blue', sound: '1500', camera: '' })
    await gets(ada, ben, { mic: '700' })
  })

  test('after a cut of the room socket the one tile carries media and control input again', async () => {
    const relay = testRelay([...ids])
    const [ada, ben] = [enter(relay, 'Ada', { mic: 400 }), enter(relay, 'Ben', { mic: 700, camera: 'lime' })]
    await gets(ada, ben, { camera: 'lime' })
    // The control channel is open before the cut, so that the cut ends one that worked.
    await expect.poll(() => ada.mesh.isControlChannelOpen('b')).toBe(true)
    relay.cut('Ben')
    // Ben comes back under the third id: "c" in the first order, "a" in the second. The old "b"
    // must be gone, or there would be two tiles.
    await expect.poll(() => [...ada.room.state.get().participants.keys()]).toEqual([ids[2]])
    await gets(ada, ben, { mic: '700', camera: 'lime' })
    await gets(ben, ada, { mic: '400' })
    // The return is not announced: no second "joined", and no word of leaving.
    expect(ada.toast.mock.calls).toEqual([['Ben joined', 'info']])
    // Control is withdrawn from the old id, since the new one has been granted nothing.
    expect(ada.onControlRevoke.mock.calls).toEqual([['b', 'Ben']])

    // Sending gives a falsy result until the new channel is open, so the poll repeats it. Several
    // inputs may arrive that way, and only the last is compared.
    await expect
      .poll(() => ben.mesh.sendControlInput(ids[0] ?? '', { n: 1 }) && ada.onControlInput.mock.lastCall)
      .toEqual([ids[2], { n: 1 }])
  })
})

test('cameras that are turned on at the same moment show, and take no voice away', async () => {
  const relay = testRelay(['a', 'b'])
  const [ada, ben] = [enter(relay, 'Ada', { mic: 400 }), enter(relay, 'Ben', { mic: 700 })]
  // Both voices run first, so the crossing camera offers meet a connection with something to lose.
  await gets(ada, ben, { mic: '700' })
  await gets(ben, ada, { mic: '400' })
  await Promise.all([ada.mesh.setOutboundVideo(picture('red')), ben.mesh.setOutboundVideo(picture('lime'))])
  await gets(ada, ben, { mic: '700', camera: 'lime' })
  await gets(ben, ada, { mic: '400', camera: 'red' })
})

test('someone who is in no roster is answered, and hears and sees nothing until they are named', async () => {
  const relay = testRelay(['a', 'b'])
  const { openSocket } = relay
  let name = () => {}
  // Has to be replaced before `enter`, which reads `openSocket` when it makes the room.
  relay.openSocket = (url, events) =>
    openSocket(url, {
      ...events,
      onText(text) {
        // Holds back the frame that names a newcomer. Calling `name` delivers it later, unchanged.
        if (text.includes('peer-joined')) name = () => events.onText(text)
        else events.onText(text)
      },
    })
  const [ada, eve] = [enter(relay, 'Ada', { mic: 400, camera: 'red' }), enter(relay, 'Eve', { mic: 700 })]
  await connected(eve)
  // A track that is swapped in meanwhile must not slip through either. Once Eve is named she gets
  // this one, at 900 and not 400.
  await ada.mesh.setMicTrack(tone(900))
  expect(received(eve, ada)).toMatchObject({ mic: undefined, camera: undefined })
  name()
  await gets(eve, ada, { mic: '900', camera: 'red' })
  await gets(ada, eve, { mic: '700' })
})

test('an older member gets the screen in place of the camera, and the camera back afterwards', async () => {
  const relay = testRelay(['a', 'b'], 1)
  const [ada, ben] = [enter(relay, 'Ada', { camera: 'red' }), enter(relay, 'Ben')]
  await gets(ben, ada, { camera: 'red' })
  await ada.mesh.setScreenVideo(picture('blue'))
  // The camera changes while the screen has its place. The new one must wait, and lime shows only
  // when the share ends.
  await ada.mesh.setOutboundVideo(picture('lime'))
  await gets(ben, ada, { camera: 'blue', screen: undefined })
  await ada.mesh.setScreenVideo(null)
  await gets(ben, ada, { camera: 'lime' })
})

test('a lost first offer is sent again', async () => {
  const relay = testRelay(['a', 'b'])
  let offers = 0
  // The count rises for offers alone. The first is lost, and the second and later ones pass.
  relay.loses = ({ type }) => type === 'offer' && ++offers === 1
  const [ada, ben] = [enter(relay, 'Ada', { mic: 400 }), enter(relay, 'Ben', { mic: 700 })]
  await gets(ada, ben, { mic: '700' })
  await gets(ben, ada, { mic: '400' })
})

test('the ceilings follow the number of members and end with the share', async () => {
  // The spy lets the calls through and keeps the senders they return. It has to stand before Ada
  // enters, as her camera is the first track added and so result 0.
  const added = vi.spyOn(RTCPeerConnection.prototype, 'addTrack')
  onTestFinished(() => added.mockRestore())
  const relay = testRelay(['a', 'b', 'c'])
  const [ada, ben] = [enter(relay, 'Ada', { camera: 'red' }), enter(relay, 'Ben')]
  await gets(ben, ada, { camera: 'red' })
  const camera = () => {
    const { maxBitrate, scaleResolutionDownBy } = added.mock.results[0]?.value.getParameters().encodings[0] ?? {}
    return [maxBitrate, scaleResolutionDownBy]
  }
  await ada.mesh.setScreenVideo(picture('blue'))
  // With one other member a running share limits the camera to 1,500,000 bits per second and half
  // its width and height.
  expect(camera()).toEqual([1_500_000, 2])
  const cy = enter(relay, 'Cy')
  // A third member halves the bitrate to 750,000, since the camera is now sent twice. The scale
  // stays.
  await expect.poll(camera).toEqual([750_000, 2])
  await ada.mesh.setScreenVideo(null)
  // Without the share the bitrate is free again. The scale of 1.5 is due to the three members and
  // returns to 1 when Cy leaves.
  expect(camera()).toEqual([undefined, 1.5])
  cy.room.reset()
  await expect.poll(camera).toEqual([undefined, 1])
})
