/** A channel's arguments and answer, written as the function that it stands for. */
type Signature = (...args: never[]) => unknown
type ArityOf<Call extends Signature> = Required<Parameters<Call>>['length']

/** `request`: the page awaits one answer. `send`: one way from the page. `push`: one way to the page. */
type Kind = 'request' | 'send' | 'push'

export interface Definition<K extends Kind = Kind, Call extends Signature = Signature> {
  name: string
  kind: K
  /** How many arguments cross from the page. The compiler holds it to the signature. */
  arity: number
  /** Only carries the type: never set. */
  signature?: Call
}

/** A channel's name that remembers, for the compiler, its kind and its signature. */
export type Channel<K extends Kind = Kind, Call extends Signature = Signature> = string & {
  readonly definition?: Definition<K, Call>
  readonly isChannel: true
}

type SignatureOf<C extends Channel> = NonNullable<NonNullable<C['definition']>['signature']>
export type KindOf<C extends Channel> = NonNullable<C['definition']>['kind']
export type ArgsOf<C extends Channel> = Parameters<SignatureOf<C>>
export type AnswerOf<C extends Channel> = ReturnType<SignatureOf<C>>

/** A request's result as it crosses the bridge. A failure is a value, since the runtime would reword a thrown one. */
export type Outcome = { ok: true; value: unknown } | { ok: false; error: string }

export const request = <Call extends Signature>(name: string, arity: ArityOf<Call>): Definition<'request', Call> => ({
  name,
  kind: 'request',
  arity,
})

export const send = <Args extends unknown[]>(
  name: string,
  arity: Required<Args>['length'],
): Definition<'send', (...args: Args) => void> => ({ name, kind: 'send', arity })

export const push = <Values extends unknown[]>(name: string): Definition<'push', (...values: Values) => void> => ({
  name,
  kind: 'push',
  arity: 0,
})
