import { act, fireEvent, render, screen } from '@testing-library/react'
import { type ReactNode, StrictMode } from 'react'
import { onTestFinished, vi } from 'vitest'
import { EMPTY_STATE } from '../../domains/secret/identity/state.ts'
import { certified, playSync } from '../../domains/secret/identity/test-sync.ts'
import { SecretContext, type SecretSyncState } from '../../domains/secret/index.ts'
import { createStore } from '../../ground/state/store.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'

export const STATUS = { type: 'secret-status', hasIdentity: true, devices: [] } satisfies SecretSyncState['status']

export const press = (name: string | RegExp) => act(async () => fireEvent.click(screen.getByRole('button', { name })))
export const isOff = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true'

/** Draws a screen over a state that the test sets, and a controller whose verbs only record their calls. */
export function playScreen(drawn: ReactNode, fields: Partial<SecretSyncState> = {}) {
  const controller = vi.mockObject(playSync().controller)
  const state: SecretSyncState = { ...EMPTY_STATE, enabled: true, vault: certified(), status: STATUS, ...fields }
  const api = createStore({ state, controller })
  const put = (patch: Partial<SecretSyncState>) => api.set({ controller, state: { ...api.get().state, ...patch } })
  controller.dismissAdded.mockImplementation(() => put({ added: [] }))
  controller.dismissWaiting.mockImplementation(() => put({ waiting: [] }))
  controller.joinShown.mockResolvedValue(undefined)

  const notify = vi.fn()
  const listeners = new Set<(kind: string) => void>()
  const onQrClosed = (listener: (kind: string) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  vi.stubGlobal('palvorin', { notifications: { show: notify }, secret: { onQrClosed } })
  onTestFinished(() => void vi.unstubAllGlobals())

  const tree = (children: ReactNode) => (
    <StrictMode>
      <ToastProvider>
        <SecretContext value={api}>{children}</SecretContext>
      </ToastProvider>
    </StrictMode>
  )
  const { rerender } = render(tree(drawn))
  return {
    controller,
    notify,
    set: (patch: Partial<SecretSyncState>) => act(async () => put(patch)),
    redraw: (children: ReactNode) => rerender(tree(children)),
    closeWindow: (kind: string) =>
      act(() => {
        for (const listener of [...listeners]) listener(kind)
      }),
  }
}
