// An outside program that speaks MCP, as a person would connect it.
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { onTestFinished } from 'vitest'
import type { AiTokenSettings, ClientFrameOf } from '../../shared/frames/index.ts'
import type { TestClient } from './client.ts'

/** The claims of a client that can show requests and drafts. */
export const SHOWS_AI = { aiDms: true, aiDeclines: true } as const

/**
 * Call it inside a running test: `onTestFinished` closes the connection when that test ends. The
 * secret goes along as a bearer token in the transport's requests.
 */
export async function connectTool({ httpUrl }: { httpUrl: string }, secret: string) {
  const client = new Client({ name: 'tool', version: '1' })
  const requestInit = { headers: { authorization: `Bearer ${secret}` } }
  await client.connect(new StreamableHTTPClientTransport(new URL(`${httpUrl}/mcp`), { requestInit }))
  onTestFinished(() => client.close())
  return {
    toolNames: async () => (await client.listTools()).tools.map(({ name }) => name),
    async call(name: string, args: Record<string, unknown> = {}): Promise<unknown> {
      const { content } = await client.callTool({ name, arguments: args })
      // Only the first content item is read, and its text must be JSON. Without a content list the
      // result is false.
      return Array.isArray(content) && JSON.parse(content[0].text)
    },
  }
}

/** Makes a token over its owner's connection, and connects a tool with it. */
export async function newTool(
  service: { httpUrl: string },
  owner: TestClient,
  fields: Partial<ClientFrameOf<'ai-token-create'>> = {},
) {
  owner.send({ type: 'ai-token-create', name: 'Scribe', ...fields })
  // `takeOnly` empties the whole inbox, so frames of other types that arrived before are lost to
  // the test.
  const [created] = await owner.takeOnly('ai-token-created')
  if (!created) throw new Error('The service made no token')
  const { token, secret } = created

  async function configure(settings: Partial<AiTokenSettings>) {
    // Settings don't add up over calls: each update starts from these defaults, so an `askFirst`
    // set by one call is false again after a later call that leaves it out.
    const plain = { caps: token.caps ?? 1, askFirst: false, recipients: null, places: [] }
    owner.send({ type: 'ai-token-update', tokenId: token.id, seq: 1, ...plain, ...settings })
    await owner.take()
  }
  return { tokenId: token.id, secret, configure, ...(await connectTool(service, secret)) }
}
