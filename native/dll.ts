import koffi from 'koffi'

/** The declarations hold for this system only. */
export const isSupported = (): boolean => process.platform === 'win32' && process.arch === 'x64'

/** Declares functions of a system library. It is opened at the first call, so that the modules load on any system. */
export const dll =
  (name: string) =>
  <Result = number>(declaration: string) => {
    let call: ((...args: unknown[]) => Result) | undefined
    return (...args: unknown[]): Result => {
      call ??= koffi.load(name).func(declaration)
      return call(...args)
    }
  }
