/** Asked of any object by promises, JSON and module loaders, which expect no answer. */
const PROBES = ['then', 'toJSON', '__esModule']

/** Hands out some members as the whole of the type they were checked against; any other member throws. */
export function whole<T>(name: string, members: object): T {
  const has = (key: string | symbol) => typeof key === 'symbol' || key in members || PROBES.includes(key)
  const lacks = (key: string | symbol): never => {
    throw new Error(`The stand-in runtime has no ${name}.${String(key)}: add it in runtime/`)
  }
  return new Proxy(members, {
    get: (target, key) => (has(key) ? Reflect.get(target, key) : lacks(key)),
    set: (target, key, value) => (has(key) ? Reflect.set(target, key, value) : lacks(key)),
  }) as T
}

export const serve = <T>(name: string, members: Partial<T>): T => whole(name, members)

export function serveClass<T extends new (...args: never[]) => object>(
  name: string,
  create: (...args: ConstructorParameters<T>) => InstanceType<T>,
  statics: Partial<Omit<T, 'prototype'>> = {},
): T {
  const instances = new WeakSet<object>()
  function construct(...args: ConstructorParameters<T>) {
    const instance = create(...args)
    instances.add(instance)
    return instance
  }
  Object.defineProperty(construct, Symbol.hasInstance, { value: (value: object) => instances.has(value) })
  return whole(name, Object.assign(construct, statics))
}
