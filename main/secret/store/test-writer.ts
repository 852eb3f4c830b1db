// For tests: a process that pins and unpins contacts until it is killed, and prints the number of each stored round.

import { emptyPin } from '../../../shared/secret/pins/stored.ts'
import { VaultCore } from '../vault/core.ts'
import { createFileStore } from './file-store.ts'
import { plainKeychain } from './test-keychain.ts'

const store = createFileStore(process.argv[2] ?? '', plainKeychain, () => true)
const core = new VaultCore({ store, confirm: async () => false })

for (;;) {
  const record = await core.ensure('ada', 'Laptop', 'desktop')
  const round = (record.certifiedAt ?? 0) + 1
  const contactId = `contact-${round}`
  const unpinned = record.pinIds.map((id): [string, null] => [id, null])
  if (round % 5 === 0) await core.save({ ...record, certifiedAt: round, pinIds: [] }, unpinned)
  else await core.savePin({ ...record, certifiedAt: round }, contactId, emptyPin(contactId, 'x'.repeat(50_000), 0))
  console.log(round)
}
