import { runLive, type SecretRun } from './view.ts'

interface SecretRunText {
  title: string
  detail?: string
  tone?: 'ok' | 'warn' | 'error'
  live: boolean
}

type Wording = Omit<SecretRunText, 'live'>

/** Followed by what to do next. */
const CAUSES = new Map([
  ['timed-out', 'It took longer than a minute, so it stopped.'],
  ['reconnected', 'The connection dropped, so it stopped.'],
  ['aborted', 'The other device cancelled it.'],
  ['not-confirmed', 'It wasn’t confirmed here, so nothing changed.'],
])

const REFUSALS = new Map([
  ['full', 'You have the most devices secret chats allow (16). Remove one first.'],
  ['known', 'That device was part of your secret chats before. On it, sign out of secret chats and set it up again.'],
  ['duplicate-key', 'That device’s keys are already in use by another of your devices.'],
  ['needs-update', 'That device’s Palvorin is too old for your secret chats. Update it and try again.'],
])

function failure({ reason = '', mainDrawn }: SecretRun): string {
  if (reason === 'not-listed') return 'The approval never finished, so this device gave the key back. Approve it again.'
  if (reason === 'unanswered') return 'No answer from the server — check your connection.'
  if (reason.startsWith('unlisted:')) {
    return 'The new device received your secret chats but couldn’t be added to your devices. Finish on it, or remove it and start again.'
  }
  const next = mainDrawn ? 'Choose “Finish on your phone” to show a new code.' : 'Start again.'
  return `${CAUSES.get(reason) ?? 'It didn’t finish.'} ${next}`
}

function showing({ mainDrawn, offered }: SecretRun): Wording {
  if (!mainDrawn) {
    return {
      title: 'Waiting for approval',
      detail:
        'On a device that already has your secret chats, open Secret chats › Approve a new device and enter this code (or scan it). The code works for a minute.',
    }
  }
  return {
    title: 'Finish on your phone',
    detail: offered
      ? 'A device answered the code. Tap Add on your phone, then confirm here once. If you didn’t just scan it with your phone, choose Cancel when this computer asks.'
      : 'Scan the code in the window that just opened with your phone: open Palvorin on it and tap “A new computer is waiting”, or go to You › Secret chats › Approve a new device. The code renews itself while the window is open.',
  }
}

function waiting({ pair, pairQr, redeemed }: SecretRun): Wording {
  if (!pair) {
    return { title: 'Waiting for the new device…', detail: 'Keep its code on its screen. This works for a minute.' }
  }
  if (redeemed) return { title: 'Your phone answered — finishing…' }
  if (pairQr) {
    return {
      title: 'Waiting for your other phone…',
      detail:
        'On it, signed in to Palvorin, go to You › Secret chats › Scan to pair and scan this code. It works for a minute.',
    }
  }
  return {
    title: 'Waiting for your phone…',
    detail:
      'Scan the code in the window that just opened with your phone: You › Secret chats › Scan to pair. It works for a minute.',
  }
}

function done({ conflict }: SecretRun): Wording {
  const title = 'Approved. It can now read your secret chats.'
  const detail = 'Another device also tried this code. If you see a device you don’t know in your devices, remove it.'
  return conflict ? { title, detail, tone: 'warn' } : { title, tone: 'ok' }
}

const compromised = ({ reason }: SecretRun): Wording => ({
  title: 'Stopped — another device used this code',
  detail:
    reason === 'pair-conflict'
      ? 'Someone else saw the code (a photo, a screen share). Nothing was sent. Show a new code and scan it in private.'
      : 'Someone else saw the code (a photo, a screen share). Nothing was sent. Show a new code on the new device and try again in private.',
  tone: 'error',
})

const WORDING: Record<SecretRun['phase'], (run: SecretRun) => Wording> = {
  showing,
  answered: () => ({ title: 'Answering the approving device…' }),
  listing: () => ({ title: 'Approved — finishing up…', tone: 'ok' }),
  approved: () => ({ title: 'This device can now read your secret chats.', tone: 'ok' }),
  waiting,
  'waiting-session': () => ({ title: 'Waiting for the phone to finish signing in…' }),
  asking: () => ({
    title: 'Check the numbers',
    detail: 'Compare the numbers in the dialog with the new device’s screen before you approve.',
  }),
  sending: () => ({ title: 'Sending your secret chats to the new device…' }),
  publishing: () => ({ title: 'Adding it to your devices…' }),
  done,
  declined: () => ({ title: 'Not approved.' }),
  compromised,
  refused: ({ reason = '' }) => ({ title: 'This device can’t be added', detail: REFUSALS.get(reason), tone: 'error' }),
  failed: (run) => ({ title: 'Approval stopped', detail: failure(run), tone: 'error' }),
}

export const secretRunText = (run: SecretRun): SecretRunText => ({ ...WORDING[run.phase](run), live: runLive(run) })
