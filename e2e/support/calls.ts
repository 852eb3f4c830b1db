// A tile proves nothing: these steps look at what the page's connections really receive, and at its open captures.
import type { Locator, Page } from 'playwright'
import type { Service, TestAccount } from '../../service/index.ts'
import { SK } from '../../src/ground/prefs/keys.ts'
import type { Client } from './client.ts'
import { button, choose } from './controls.ts'
import { expect } from './expect.ts'
import { PROGRAMS } from './native.ts'
import { newFriendOf, sharedService } from './service.ts'
import { openSettings } from './settings.ts'
import { borrowSignedIn } from './shared-client.ts'
import { accountButton } from './sign-in.ts'

declare const watched: { connections: RTCPeerConnection[]; tracks: MediaStreamTrack[] }

const LEAVE_KEY = 'F9'

/** Runs in the page. It forgets what has ended, which would look as if the program held it: with all its listeners. */
function watchMedia() {
  const seen: typeof watched = { connections: [], tracks: [] }
  Object.assign(window, { watched: seen })
  window.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration)
      seen.connections = seen.connections.filter(({ signalingState }) => signalingState !== 'closed')
      seen.connections.push(this)
    }
  }
  const { mediaDevices } = navigator
  const open = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (constraints) => {
    const stream = await open(constraints)
    seen.tracks = [...seen.tracks.filter(({ readyState }) => readyState === 'live'), ...stream.getTracks()]
    return stream
  }
}

/** A client whose connections and captures are watched, and which has a key for hanging up. */
export const borrowCaller = (service: Service, account: TestAccount, stored?: Record<string, unknown>) =>
  borrowSignedIn(service, account, {
    initScript: watchMedia,
    stored: {
      [SK.keybinds]: { bindings: { leaveCall: { accelerator: LEAVE_KEY, vk: 120, label: LEAVE_KEY } } },
      ...stored,
    },
  })

/** Watches a client of a test's own, whose page it reloads. */
export async function watchCalls({ page }: Client) {
  await page.addInitScript(watchMedia)
  await page.reload()
  await accountButton(page).waitFor()
}

/** Ada at `a`, with what is `stored`, and her friend Bea at `b`. */
export async function twoCallers(stored?: Record<string, unknown>) {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  return { service, ada, bea, a: await borrowCaller(service, ada, stored), b: await borrowCaller(service, bea) }
}

export const hangUp = (client: Client) => client.desk.pressShortcut(LEAVE_KEY)

export const callScreen = (page: Page) => page.getByRole('region', { name: 'Call', exact: true })

export const callTile = (page: Page, name: string) => callScreen(page).getByRole('group', { name, exact: true })

export const screenTile = (page: Page, name: string) => callTile(page, `${name}’s screen`)

export const miniView = (page: Page) => page.getByRole('complementary', { name: 'Mini call view' })

export const pressInCall = (page: Page, name: string | RegExp) =>
  callScreen(page).getByRole('button', { name, exact: true }).click()

/** A tile shows its buttons under the pointer. */
export async function pressOnTile(tile: Locator, name: string | RegExp) {
  await tile.hover()
  await tile.getByRole('button', { name }).click()
}

export async function requestControl(page: Page) {
  const request = 'Request control'
  const sharing = callScreen(page)
    .getByRole('group')
    .filter({ has: page.getByRole('button', { name: request }) })
  await pressOnTile(sharing.last(), request)
}

/** A button that lets someone in takes no press in its first half second. */
export async function pressOnceRead(choice: Locator) {
  await choice.waitFor()
  await choice.page().waitForTimeout(500)
  await choice.click()
}

export const pressInRing = (page: Page, choice: 'Answer' | 'Answer with video' | 'Decline' = 'Answer') =>
  pressOnceRead(page.getByRole('dialog', { name: /^Call from/ }).getByRole('button', { name: choice, exact: true }))

export async function callBea(a: Client, b: Client) {
  await button(a.page, 'Call Bea').click()
  await pressInRing(b.page)
  await expect(callTile(b.page, 'Ada')).toBeVisible()
}

export async function inviteToCall(page: Page, name: string) {
  await pressInCall(page, 'Invite')
  await page.getByRole('menuitem', { name }).click()
}

export async function pickWindow(page: Page, { title } = PROGRAMS.notes) {
  await page.getByRole('tab', { name: /^Windows/ }).click()
  await page.getByRole('tabpanel').getByTitle(title).click()
}

/** Shared sound is a hundred messages a second on a watched page, which slows every step of a test. */
export async function shareWindow(page: Page, what: 'picture only' | 'with sound' = 'picture only') {
  await pressInCall(page, 'Share screen')
  await pickWindow(page)
  if (what === 'picture only') await page.getByTitle(/This window’s sound$/).click()
  await button(page, 'Share').click()
}

export async function switchSharedWindow(page: Page, program: typeof PROGRAMS.notes) {
  await pressInCall(page, 'More options')
  await choose(page, 'Change source')
  await pickWindow(page, program)
  await button(page, 'Switch').click()
}

/** Leaves the presenter in the shared program, since input reaches it only while it is in front. */
export async function takeControl(controller: Client, presenter: Client) {
  await requestControl(controller.page)
  await pressOnceRead(button(presenter.page, 'Allow control'))
  await expect(controller.page.getByRole('application', { name: 'Remote screen' })).toBeVisible()
  await presenter.desk.blurWindow()
}

export const openCaptures = (page: Page) =>
  page.evaluate(() => watched.tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind))

/** As when the device is unplugged. */
export const endCapture = (page: Page, kind: 'audio' | 'video') =>
  page.evaluate((kind) => {
    for (const track of watched.tracks.filter((track) => track.kind === kind && track.readyState === 'live')) {
      track.stop()
      track.dispatchEvent(new Event('ended'))
    }
  }, kind)

/** For each connection that is up: the sound's energy, which counts only while it is played, and the decoded frames. */
const received = (page: Page) =>
  page.evaluate(() =>
    Promise.all(
      watched.connections
        .filter(({ connectionState }) => connectionState === 'connected')
        .map(async (connection) => {
          const sums = { audio: 0, video: 0, seconds: 0 }
          for (const stats of (await connection.getStats()).values()) {
            if (stats.type !== 'inbound-rtp') continue
            sums.audio += stats.totalAudioEnergy ?? 0
            sums.video += stats.framesDecoded ?? 0
            sums.seconds = Math.max(sums.seconds, stats.totalSamplesDuration ?? 0)
          }
          return sums
        }),
    ),
  )

/** Waits until that kind of media keeps arriving from exactly so many others. */
export async function expectMediaFrom(page: Page, others: number, kind: 'audio' | 'video') {
  const amounts = async () => (await received(page)).map((sums) => sums[kind]).filter((amount) => amount > 0)
  await expect.poll(amounts).toHaveLength(others)
  const before = await amounts()
  const rising = async () => (await amounts()).filter((amount, at) => amount > (before[at] ?? 0))
  await expect.poll(rising).toHaveLength(others)
}

/** Longer than the pause between the test microphone's beeps. */
const SILENCE_SECONDS = 2
const SILENT_ENERGY = 1e-6

/** Waits until the only other person's sound has been played for a while, and was silent. */
export async function expectSilence(page: Page) {
  let since: { audio: number; seconds: number } | undefined
  const silentSeconds = async () => {
    const [now] = await received(page)
    if (!now || !since || now.audio - since.audio > SILENT_ENERGY) since = now
    return now && since ? now.seconds - since.seconds : 0
  }
  await expect.poll(silentSeconds).toBeGreaterThan(SILENCE_SECONDS)
}

/** Leaves the settings open. */
export async function chooseNoiseSuppression(page: Page, tier: 'Off' | 'Strong') {
  await openSettings(page, 'Calls')
  await page.getByRole('radio', { name: tier, exact: tier === 'Off' }).check()
}

/** From now on every microphone of this page hisses. */
export const hiss = (page: Page) =>
  page.evaluate(() => {
    const context = new AudioContext()
    const buffer = context.createBuffer(1, 2 * context.sampleRate, context.sampleRate)
    buffer.copyToChannel(
      Float32Array.from({ length: buffer.length }, () => 0.3 * (Math.random() - 0.5)),
      0,
    )
    const source = new AudioBufferSourceNode(context, { buffer, loop: true })
    source.start()
    navigator.mediaDevices.getUserMedia = async () => {
      const microphone = context.createMediaStreamDestination()
      source.connect(microphone)
      return microphone.stream
    }
  })

/** How loud the other person is in the latest connection. */
export const heardLevel = (page: Page) =>
  page.evaluate(async () => {
    const report = await watched.connections.at(-1)?.getStats()
    return [...(report?.values() ?? [])].find(({ type, kind }) => type === 'inbound-rtp' && kind === 'audio')
      ?.audioLevel
  })
