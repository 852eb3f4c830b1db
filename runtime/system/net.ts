import { options } from '../options.ts'
import { serve } from '../serve.ts'

function routed(address: string): string {
  const { origin, pathname, search } = new URL(address)
  return (options.routes?.[origin] ?? origin) + pathname + search
}

export const net = serve<Electron.Net>('net', {
  fetch: (input, init) => fetch(typeof input === 'string' ? routed(input) : input, init),
})
