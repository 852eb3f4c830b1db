import { type Service, startService as start } from '../../service/index.ts'
import { atEnd } from './lifetime.ts'

/** On a free port, and ended by itself. */
export async function startService(...options: Parameters<typeof start>): Promise<Service> {
  const service = await start(...options)
  atEnd(service.close)
  return service
}
