import { type SecretSyncController, secretRefusalText } from '../../../domains/secret/index.ts'
import { outcomeText, type RunAct } from '../use-act.ts'
import { PANE } from '../words.ts'

export type DeviceActions = ReturnType<typeof deviceActions>

function leftText(outcome: string): string {
  if (outcome === 'declined') return secretRefusalText(outcome)
  return outcome === 'ok' ? PANE.result.left : PANE.result.leftUnpublished
}

/** What a person can do about this computer's own standing. `claimRun` makes the screen the owner of the run. */
export const deviceActions = (controller: SecretSyncController, act: RunAct, claimRun: () => void) => ({
  onSetUp: (done?: string) => act(async () => outcomeText(await controller.setUp(), done)),
  onShowOnPhone: () => act(async () => void (await controller.joinShown())),
  onShowCode: () =>
    act(async () => {
      claimRun()
      await controller.join()
    }),
  onLeave: () => act(async () => leftText(await controller.leave())),
})
