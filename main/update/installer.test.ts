/*
 * Plays updates through on a simulated machine whose files and clock outlast a single run, so one
 * test can stage an update, launch again and see what the earlier run left behind. Installer
 * starts go to the `startDetached` mock, which a test can make fail at once or only later. The
 * groups follow an update from a requested restart, through an install at launch and the verdict
 * of the next start, to the retries after a refusal. Time passes only when a test moves the clock.
 */
import { cpSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import type { UpdateHost } from './host.ts'
import { MINUTE, systemError, testMachine } from './test-machine.ts'

type Machine = ReturnType<typeof testMachine>

/**
 * Written out again here, so a change to the switches in installer.ts, or to their order, fails
 * these tests.
 */
const RELAUNCH = ['--updated', '/S', '--force-run']
const HIDDEN = { argv: ['--hidden'] }

describe('restarting', () => {
  test('starts one installer however often it is asked for, and quits after the answer', async () => {
    const machine = testMachine()
    const run = await machine.staged()
    // None of the three is awaited before the next begins, so they share the one `start` promise
    // in installer.ts. The arguments of the first call win, which is why `--force-run` is there
    // although a quit was requested too.
    expect(await Promise.all([run.restart(), run.restart(), run.installOnQuit()])).toEqual(Array(3).fill({ ok: true }))
    expect([machine.startDetached.mock.calls, run.quit.mock.calls]).toEqual([[[machine.installer, RELAUNCH]], []])
    // The answers arrive before the program quits. Quitting waits for a timer that is already due,
    // and advancing by 0 ms is enough to fire it.
    machine.clock.advance(0)
    expect(run.quit).toHaveBeenCalled()
  })

  // Throws during the call itself, where a mocked rejection fails only afterwards. The two take
  // different ways through installNow: a throw lands in its own catch, a rejection in `confirm`.
  const refuseAtOnce = () => {
    throw systemError('EPERM')
  }

  // Each row gives the code answered, the way the machine is spoiled, and what the page is told.
  // Only a changed installer and an immediate throw push a status. A vanished file and a late
  // rejection are known from the returned code alone.
  test.each<[string, (machine: Machine) => unknown, string[]]>([
    ['UNVERIFIED', ({ installer }) => writeFileSync(installer, 'installer 6.6.6'), ['unverified 2.0.0 hash-mismatch']],
    ['ENOENT', ({ installer }) => rmSync(installer), []],
    ['EACCES', ({ startDetached }) => startDetached.mockRejectedValue(systemError('EACCES')), []],
    [
      'EPERM',
      ({ startDetached }) => startDetached.mockImplementation(refuseAtOnce),
      ['error 2.0.0 The installer could not be started (EPERM).'],
    ],
  ])('answers %s and stays open', async (code, spoil, heard) => {
    const machine = testMachine()
    const run = await machine.staged()
    spoil(machine)
    expect(await run.restart()).toEqual({ ok: false, code })
    // Five seconds is well past the 2000 ms grace for start errors, so a quit that was merely
    // delayed would show up here.
    machine.clock.advance(5000)
    expect([run.heard(), run.quit.mock.calls]).toEqual([heard, []])
  })

  test('a second press learns of a late start error too', async () => {
    const machine = testMachine()
    const run = await machine.staged()
    machine.startDetached.mockRejectedValueOnce(systemError('EACCES'))
    // Both presses wait for the same promise and so both fail. `confirm` then sets `start` back to
    // null, without which the third press would get the old failure again.
    expect(await Promise.all([run.restart(), run.restart()])).toMatchObject([{ ok: false }, { ok: false }])
    expect(await run.restart()).toEqual({ ok: true })
  })
})

describe('at launch', () => {
  // The hidden note holds for 600,000 ms: at 599,999 it still counts, at exactly 600,000 it
  // doesn't. At -1 the clock has been set back and the note lies in the future, so it is refused
  // as well.
  test.each([
    [10 * MINUTE - 1, true],
    [10 * MINUTE, false],
    [-1, false],
  ])('a hidden start installs; the new version, %i ms later, stays hidden: %s', async (ms, hidden) => {
    const machine = testMachine()
    await machine.staged()
    const atLogin = machine.launch(HIDDEN)
    expect(await atLogin.installStagedAtLaunch()).toBe(true)
    expect([machine.startDetached.mock.calls, atLogin.quit.mock.calls]).toEqual([[[machine.installer, RELAUNCH]], [[]]])

    machine.clock.jump(ms)
    const updated = machine.launch({ version: '2.0.0' })
    expect(await updated.installStagedAtLaunch()).toBe(false)
    // The first call removes the file, so the second can only agree because the answer is
    // remembered for the run.
    expect([updated.consumeRelaunchHidden(), updated.consumeRelaunchHidden()]).toEqual([hidden, hidden])
    expect([updated.takeFailedInstall(), machine.launch().consumeRelaunchHidden()]).toEqual([null, false])
    // The attempted version is now the running one, 2.0.0 in both cases, so `decide` has removed
    // the note.
    expect(existsSync(machine.path('launch-install.json'))).toBe(false)
  })

  // Puts the installer elsewhere and makes the staged record name the new place, leaving manifest
  // and contents as they were. Signature and digest still match, so only the checks on folder and
  // name can refuse it.
  const pointRecordAt = (move: (from: string, to: string) => void, ...parts: string[]) =>
    function spoil({ path, installer }: Machine) {
      const record = path('verified-update', '1', 'staged.json')
      move(installer, path(...parts))
      writeFileSync(record, JSON.stringify({ ...JSON.parse(readFileSync(record, 'utf8')), installer: path(...parts) }))
    }

  // Each row breaks one condition and leaves the earlier ones met, since the first that fails
  // gives the reason. The link row carries `--hidden` too, so it isn't refused merely for being
  // visible. Of the two `outside-dir` rows, the first fails on the folder, the second lies in the
  // right folder under a name that wasn't signed.
  test.each<[string, Partial<UpdateHost>, ((machine: Machine) => void)?]>([
    ['link-launch', { argv: ['--hidden', 'palvorin://invite/abc'] }],
    ['visible-launch', {}],
    ['not-newer', { ...HIDDEN, version: '2.0.0' }],
    ['no-trusted-keys', { ...HIDDEN, trustedKeys: [] }],
    ['hash-mismatch', HIDDEN, ({ installer }) => writeFileSync(installer, 'installer 6.6.6')],
    ['outside-dir', HIDDEN, pointRecordAt(cpSync, 'Setup-2.0.0.exe')],
    ['outside-dir', HIDDEN, pointRecordAt(renameSync, 'verified-update', '1', 'other.exe')],
    ['failed-before', HIDDEN, ({ path }) => writeFileSync(path('pending-install.json'), '{"version":"2.0.0"}')],
  ])('nothing is installed: %s', async (reason, launch, spoil) => {
    const machine = testMachine()
    await machine.staged()
    spoil?.(machine)
    expect(await machine.launch(launch).installStagedAtLaunch()).toBe(false)
    expect(machine.logged.at(-1)).toContain(`launch install skipped (${reason})`)
    expect(machine.startDetached).not.toHaveBeenCalled()
  })

  test("an installer that can't start is reported once, and not tried at launch again", async () => {
    const machine = testMachine()
    await machine.staged()
    machine.startDetached.mockRejectedValue(systemError('EACCES'))
    const run = machine.launch(HIDDEN)
    expect([await run.installStagedAtLaunch(), run.consumeRelaunchHidden()]).toEqual([false, false])
    expect(machine.logged.at(-1)).toContain('did not start (async error)')
    run.setup()
    await run.runCheck()
    const verdict = { version: '2.0.0', runningVersion: '1.0.0' }
    // `decide` looked for the install marker before installNow wrote it, so this verdict comes
    // from a later look in the same run. Taking it clears it, hence the null.
    expect([run.takeFailedInstall(), run.takeFailedInstall()]).toEqual([verdict, null])

    // The attempt note was written before the failed start and still names 2.0.0 while 1.0.0 runs,
    // so this launch stops before touching the installer.
    await machine.launch(HIDDEN).installStagedAtLaunch()
    expect(machine.logged.at(-1)).toContain('already-attempted')
  })
})

test.each([
  ['1.0.0', { version: '2.0.0', runningVersion: '1.0.0' }],
  ['2.0.0', null],
  ['2.1.0', null],
])('after 2.0.0 was handed to its installer, a start of %s reports %j', async (version, verdict) => {
  const machine = testMachine()
  await (await machine.staged()).installOnQuit()
  const next = machine.launch({ version })
  // Called for its side effect: `decide` settles the install marker before it weighs any reason to
  // skip.
  await next.installStagedAtLaunch()
  expect(next.takeFailedInstall()).toEqual(verdict)
})

describe('after a refused start', () => {
  // Gives a machine on which a retry is due: idle for 900 seconds, no call, and a first start
  // already refused. Later starts keep failing until a test changes the mock, and `changes` comes
  // last so that a case can override the idle time.
  async function refused(changes: Partial<UpdateHost> = {}) {
    const machine = testMachine()
    const run = await machine.staged({ idleSeconds: () => 900, ...changes })
    run.setCallActive(false)
    machine.startDetached.mockRejectedValue(systemError('EBUSY'))
    await run.restart()

    /** The minutes, counted from now, at which an installer is started. */
    async function triesWithin(minutes: number, eachMinute = () => {}) {
      const tries: number[] = []
      for (let minute = 1; minute <= minutes; minute++) {
        // Clears the recorded calls but keeps the mocked outcome, so the count below covers this
        // minute alone.
        machine.startDetached.mockClear()
        eachMinute()
        machine.clock.advance(MINUTE)
        // Lets pending promises settle, since a retry set off by the clock may reach the mock only
        // after some awaits.
        await new Promise(setImmediate)
        if (machine.startDetached.mock.calls.length > 0) tries.push(minute)
      }
      return tries
    }
    return { machine, run, triesWithin }
  }

  test('an idle machine tries six more times, ever more slowly, and afresh for a newer version', async () => {
    const { machine, run, triesWithin } = await refused()
    // After the first try at minute 15 the gaps are 1, 5, 15, 60 and 60 minutes. Nothing follows
    // the sixth, up to minute 300.
    expect(await triesWithin(300)).toEqual([15, 16, 21, 36, 96, 156])

    await run.runCheck()
    machine.publish('2.1.0')
    await run.runCheck()
    // Staging 2.1.0 clears the refused version, so nothing awaits a retry until 2.1.0 has itself
    // been refused by the restart below.
    expect(await triesWithin(5)).toEqual([])
    await run.restart()
    machine.startDetached.mockResolvedValue()
    // The first retry succeeds and its `start` is kept, so minutes 2 to 5 bring no second
    // installer and the program quits once.
    expect([await triesWithin(5), run.quit.mock.calls]).toEqual([[1], [[]]])
  })

  test.each<[string, Partial<UpdateHost>, ((run: ReturnType<Machine['launch']>) => void)?]>([
    ['a call', {}, (run) => run.setCallActive(true)],
    ['a wake', {}, (run) => run.noteWake()],
    ['a focused window', { hasFocus: () => true }],
    ['someone at the keys', { idleSeconds: () => 899 }],
  ])('%s holds the retry back', async (_name, changes, disturb) => {
    const { run, triesWithin } = await refused(changes)
    // Undisturbed, these 30 minutes would hold tries at 15, 16 and 21. The call or wake is
    // repeated before each minute, and 899 seconds of idling falls one short of the 900 that
    // suffice.
    expect(await triesWithin(30, () => disturb?.(run))).toEqual([])
  })
})
