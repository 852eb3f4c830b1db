/** Far more than a profile, the largest of these answers, takes. */
const MAX_ANSWER_BYTES = 8 * 2 ** 20

/** Fails for a longer answer and hangs up: a server could otherwise fill the memory before the request times out. */
export async function answerText({ body }: Response): Promise<string> {
  const chunks: Uint8Array[] = []
  let bytes = 0
  for await (const chunk of body ?? []) {
    bytes += chunk.length
    if (bytes > MAX_ANSWER_BYTES) throw new Error('the answer is too long')
    chunks.push(chunk)
  }
  return new TextDecoder().decode(Buffer.concat(chunks)) // without a byte order mark, which JSON can't have
}
