import type { PinEvent } from '../../../../shared/secret/pins/types.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { Generation } from './core.ts'
import { type AddedDeviceAlert, certifiedOf, type SecretSyncState } from './state.ts'
import { Subject } from './subject.ts'

const ALERTS_KEPT = 16

/** Beyond the cap, devices that are still listed come first, then earlier alerts. The order stays. */
function keepAlerts(alerts: readonly AddedDeviceAlert[], state: SecretSyncState): AddedDeviceAlert[] {
  const listed = new Set(certifiedOf(state)?.devices.map(({ sdId }) => sdId))
  const ranked = alerts.toSorted((a, b) => Number(listed.has(b.sdId)) - Number(listed.has(a.sdId)))
  const kept = new Set(ranked.slice(0, ALERTS_KEPT))
  return alerts.filter((alert) => kept.has(alert))
}

/** "Was this you?" for each device that joined the verified chain without this install's approval. */
export class AddedDevices extends Subject {
  /** Devices that this install approved, and those whose alert a screen has taken over. */
  readonly #quiet = new Set<string>()

  approvedHere(sdId: string): void {
    this.#quiet.add(sdId)
  }

  /** At the end of a walk of the own chain. One that began before this install was certified raises nothing. */
  noteAdditions(events: readonly PinEvent[], wasCertified: boolean): void {
    const { vault, waiting } = this.sync.state
    const devices = events.flatMap((event) => (event.kind === 'added' ? [event.device] : []))
    if (!vault || devices.length === 0) return

    const stillWaiting = waiting.filter((hint) => devices.every(({ sdId }) => sdId !== hint.sdId))
    if (stillWaiting.length < waiting.length) this.sync.set({ waiting: stillWaiting })
    if (wasCertified) this.#raise(devices.filter(({ sdId }) => vault.kind === 'none' || sdId !== vault.sdId))
  }

  /** The vault remembers what wasn't answered, across restarts too. */
  async refresh(gen: Generation): Promise<void> {
    const { sync } = this
    const devices = await guardedAnswer('reading added devices', () => sync.host.unansweredAdded?.(gen.userId))
    if (devices && sync.live(gen) && sync.state.vault) this.#raise(devices)
  }

  /** On a connection without secret chats: a server can't silence an alert by switching them off. */
  async refreshOffline(gen: Generation): Promise<void> {
    const { sync } = this
    const { sessionId, userId } = gen
    if (!sessionId || !sync.host.unansweredAdded) return
    const vault = await guardedAnswer('reading the vault', async () => {
      await sync.host.bind?.(userId, sessionId)
      return sync.host.state(userId)
    })
    if (vault?.kind !== 'certified' || !sync.live(gen)) return
    if (!sync.state.vault) sync.set({ vault })
    await this.refresh(gen)
  }

  /** A screen took the alert over. For the vault it stays open. */
  dismiss(sdId: string): void {
    this.#quiet.add(sdId)
    const { added } = this.sync.state
    const others = added.filter((alert) => alert.sdId !== sdId)
    if (others.length < added.length) this.sync.set({ added: others })
  }

  async answer(sdId: string): Promise<void> {
    const { sync } = this
    const { gen } = sync
    if (!gen) return
    this.dismiss(sdId)
    await guardedAnswer('answering for an added device', () => sync.host.ackAdded?.(gen.userId, sdId))
    if (sync.live(gen)) sync.set({ alertsRevision: sync.alerts.nextRevision() })
  }

  reset(): void {
    this.#quiet.clear()
  }

  #raise(devices: readonly AddedDeviceAlert[]): void {
    const { state } = this.sync
    const fresh = devices
      .filter(({ sdId }) => !this.#quiet.has(sdId) && state.added.every((alert) => alert.sdId !== sdId))
      .map(({ sdId, label, platform, addedAt }) => ({ sdId, label, platform, addedAt }))
    if (fresh.length > 0) this.sync.set({ added: keepAlerts([...state.added, ...fresh], state) })
  }
}
