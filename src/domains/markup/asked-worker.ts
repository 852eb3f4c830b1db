type Load = () => Promise<{ default: new () => Worker }>

/** Every such worker posts one message when it is ready. On a busy computer that takes longer than most answers. */
async function start(load: Load): Promise<Worker> {
  const worker = new (await load()).default()
  await new Promise((resolve, reject) => Object.assign(worker, { onmessage: resolve, onerror: reject }))
  return worker
}

/**
 * Asks a worker, which starts with the first question, one question at a time. One that fails or takes too long is ended,
 * and the next question starts another.
 */
export function askedWorker(load: Load, timeoutMs: number) {
  let worker: Worker | undefined

  return async function ask(question: string): Promise<string> {
    worker ??= await start(load)
    const busy = worker
    let timer: ReturnType<typeof setTimeout> | undefined
    return new Promise<string>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('took too long')), timeoutMs)
      busy.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
      busy.onerror = ({ message }) => reject(new Error(message))
      busy.postMessage(question)
    })
      .catch((error: unknown) => {
        busy.terminate()
        worker = undefined
        throw error
      })
      .finally(() => clearTimeout(timer))
  }
}
