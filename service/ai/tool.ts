/*
 * Turns the declaration of a tool into one that checks its own input. Each argument pairs a
 * run-time check with a schema; `tool` gathers the checks into one test and the schemas into one
 * description, then wraps `run` so that arguments that fail get a refusal and never reach the
 * tool's own code.
 */
import { type Check, optional, shaped, text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { logActivity } from './activity.ts'
import { refused } from './consent.ts'
import type { Token } from './records.ts'

/** One argument: how it is checked, and how it is described to the tool. */
interface Argument<Value> {
  check: Check<Value>
  schema: { type: 'string'; description: string; enum?: readonly string[] }
}

export const textArgument = (description: string): Argument<string> => ({
  check: text,
  schema: { type: 'string', description },
})

export const optionalArgument = <Value>({ check, schema }: Argument<Value>): Argument<Value | undefined> => ({
  check: optional(check),
  schema,
})

interface ToolSpec<Arguments> {
  name: string
  description: string
  /** The bit of `AI_CAP` that opens it. */
  cap: number
  takes: { [Name in keyof Arguments]: Argument<Arguments[Name]> }
  /**
   * NoInfer leaves `takes` as the source of the argument types, so `run` has to follow them.
   */
  run(ctx: Context, token: Token, args: NoInfer<Arguments>): object
}

/**
 * With the arguments typed as unknown, tools that take different ones fit in one list.
 */
export interface Tool extends Pick<ToolSpec<unknown>, 'name' | 'description' | 'cap' | 'run'> {
  inputSchema: { type: 'object'; properties: Record<string, object>; required: string[] }
}

export function tool<Arguments>({ takes, run, ...about }: ToolSpec<Arguments>): Tool {
  const named = Object.entries<Argument<unknown>>(takes)
  const hasAll = shaped(Object.fromEntries(named.map(([name, { check }]) => [name, check])))
  const fits = (args: unknown): args is Arguments => hasAll(args)
  // An argument is required exactly when its check turns undefined down, so the schema and the
  // check can't disagree on that.
  return {
    ...about,
    inputSchema: {
      type: 'object',
      properties: Object.fromEntries(named.map(([name, { schema }]) => [name, schema])),
      required: named.flatMap(([name, { check }]) => (check(undefined) ? [] : name)),
    },
    run: (ctx, token, args) => (fits(args) ? run(ctx, token, args) : refused('The arguments don’t fit this tool.')),
  }
}

export const logUse = (ctx: Context, { userId, id, name }: Token, kind: string): void =>
  logActivity(ctx, { userId, tokenId: id, tokenName: name }, kind)
