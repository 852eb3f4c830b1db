import { Alerts } from './alerts.ts'
import { Approving } from './approving/approving.ts'
import { Contacts } from './contacts.ts'
import { VaultCore, type VaultOptions } from './core.ts'
import { KeySeals } from './history/key-seals.ts'
import { RingPasses } from './history/ring-passes.ts'
import { Identity } from './identity.ts'
import { Joining } from './joining/joining.ts'
import { Messages } from './messages.ts'
import { OwnChain } from './own/own-chain.ts'
import { Publishing } from './publishing/publishing.ts'
import { RecoveryKey } from './recovery/recovery-key.ts'
import { Restore } from './recovery/restore.ts'
import { Seeding } from './recovery/seeding.ts'
import { Removal } from './removal/removal.ts'
import { RunSlot } from './run.ts'

/** Holds every secret-chat secret of this install, and gives out only public material, signatures and frames. */
export class SecretVault {
  readonly identity: Identity
  readonly own: OwnChain
  readonly contacts: Contacts
  readonly messages: Messages
  readonly alerts: Alerts
  readonly ring: RingPasses
  readonly seals: KeySeals
  readonly approving: Approving
  readonly joining: Joining
  readonly publishing: Publishing
  readonly removal: Removal
  readonly recovery: RecoveryKey
  readonly restore: Restore
  readonly seeding: Seeding
  readonly #core: VaultCore
  readonly #runs: RunSlot

  constructor(options: VaultOptions) {
    const core = new VaultCore(options)
    this.#core = core
    this.identity = new Identity(core)
    this.own = new OwnChain(core)
    this.contacts = new Contacts(core)
    this.messages = new Messages(core)
    this.alerts = new Alerts(core)
    this.ring = new RingPasses(core)
    this.seals = new KeySeals(core, this.ring)
    this.#runs = new RunSlot(core.now)
    this.approving = new Approving(core, this.#runs)
    this.joining = new Joining(core, this.#runs)
    this.publishing = new Publishing(core)
    this.removal = new Removal(core, () => this.#letGo())
    this.recovery = new RecoveryKey(core)
    this.restore = new Restore(core)
    this.seeding = new Seeding(core)
  }

  /** Ends the approval or the join that is under way, at once. */
  endRun(): void {
    this.#runs.end()
  }

  /** Lets go of everything that is under way for the login, at once. What is stored stays. */
  signOut(): void {
    this.#core.signOut()
    this.identity.forgetSignUps()
    this.removal.forgetLeave()
    this.#letGo()
  }

  /** Only the signed-in account can have any of these. */
  #letGo(): void {
    this.endRun()
    this.approving.forgetLastAdd()
    this.recovery.endAll()
    this.restore.endAll()
  }
}
