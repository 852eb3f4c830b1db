// The MCP endpoint keeps no sessions: every request brings its token, and gets a server of its own.
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js'
import { hasAiCap } from '../../shared/ai.ts'
import type { Context } from '../core/context.ts'
import type { Request as HttpRequest, Reply } from '../core/http.ts'
import { refused } from './consent.ts'
import { tokens } from './records.ts'
import { TOOLS } from './tools.ts'

/**
 * The token isn't among them: it was checked before the request came here, and the transport
 * doesn't need it.
 */
const PASSED_HEADERS = ['accept', 'content-type', 'mcp-protocol-version']

function serverFor(ctx: Context, tokenId: string) {
  // Read at each use: the token may have been changed or revoked since the request began.
  const token = () => tokens(ctx).get(tokenId)
  // A token that is gone counts as one without any caps.
  const openTools = () => TOOLS.filter(({ cap }) => hasAiCap(token()?.caps ?? 0, cap))

  // A name that doesn't exist and a tool the token has no cap for get the same refusal, so a tool
  // can't be run just because its name is known.
  function call(name: string, args: unknown) {
    const [current, tool] = [token(), openTools().find((each) => each.name === name)]
    return current && tool ? tool.run(ctx, current, args) : refused('This token may not do that.')
  }

  const server = new Server({ name: 'palvorin', version: '1' }, { capabilities: { tools: {} } })
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: openTools().map(({ name, description, inputSchema }) => ({ name, description, inputSchema })),
  }))
  server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
    // The tool runs synchronously inside one transaction, so the token can't change between its
    // lookup and the tool's work.
    const result = ctx.store.transact(() => call(params.name, params.arguments ?? {}))
    // Tools that only read may return a result without an outcome. "held" and "drafted" aren't
    // errors, as the message was accepted.
    const isError = 'outcome' in result && result.outcome === 'refused'
    return { content: [{ type: 'text', text: JSON.stringify(result) }], isError }
  })
  return server
}

export async function answerMcp(ctx: Context, tokenId: string, { url, headers, body }: HttpRequest): Promise<Reply> {
  const server = serverFor(ctx, tokenId)
  // Without a session id generator the transport keeps no session. With JSON responses it gives
  // one finished body instead of an event stream, which is why the reply below can be read as text
  // and has a fixed content type.
  const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true })
  const passed = PASSED_HEADERS.flatMap((name): [string, string][] =>
    headers[name] ? [[name, String(headers[name])]] : [],
  )
  await server.connect(transport)
  try {
    // The body was parsed before it came here, so the rebuilt request has none and the parsed
    // value is passed beside it.
    const response = await transport.handleRequest(new Request(url, { method: 'POST', headers: passed }), {
      parsedBody: body,
    })
    // The text is read to its end before `finally` closes the server.
    return { status: response.status, headers: { 'content-type': 'application/json' }, body: await response.text() }
  } finally {
    await server.close()
  }
}
