/*
 * Gives every step of a file channel one kind of error, which carries its kind and whether a later
 * attempt may resume. A `ChannelFailure` passes through the wrappers unchanged, so an inner step's
 * kind survives, and anything else becomes a resumable `connection` failure.
 */
import { errorText } from '../../../../shared/errors.ts'
import type { FileChannelError } from './types.ts'

export class ChannelFailure extends Error implements FileChannelError {
  readonly kind: FileChannelError['kind']
  readonly resumable: boolean

  constructor(kind: FileChannelError['kind'], message: string, resumable = true) {
    super(message)
    this.kind = kind
    this.resumable = resumable
  }
}

export const connectionFailure = (message: string) => new ChannelFailure('connection', message)
export const protocolFailure = (message: string) => new ChannelFailure('protocol', message, false)

/** Any other error becomes a failure that names the step. */
export const failureOf = (step: string, error: unknown): ChannelFailure =>
  error instanceof ChannelFailure ? error : connectionFailure(`${step} failed: ${errorText(error)}`)

/**
 * A write that rejects with "disk full" comes out as "write failed: disk full".
 */
export const attempt = <Result>(step: string, work: Promise<Result>): Promise<Result> =>
  work.catch((error) => {
    throw failureOf(step, error)
  })
