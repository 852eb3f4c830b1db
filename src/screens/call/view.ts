// What the parts of the call screen share. It holds sources, so each part selects what it draws.
import { createContext, useContext } from 'react'
import type { CallEngine, CallSession, MonitorResult, PeopleSource, SinkEvents } from '../../domains/calls/index.ts'
import { loadOutputVolume, saveOutputVolume } from '../../ground/prefs/index.ts'
import { patched } from '../../ground/state/records.ts'
import { derived, type Source, watch } from '../../ground/state/source.ts'
import { createStore } from '../../ground/state/store.ts'
import { endAll } from '../../ground/ui/overlay/index.ts'
import { type Arrangement, FIRST_ARRANGEMENT, pruned, withVideoToggled } from './arrangement.ts'
import { createStreamPopout } from './popout/stream-popout.ts'
import { buildTiles, type CallTile } from './tiles.ts'

export interface CallSources {
  session: CallSession
  engine: CallEngine
  people: Source<PeopleSource>
}

/** A tile keeps its identity until one of its fields changes. */
function tilesOf({ session, engine: { room, media, share }, people }: CallSources): Source<readonly CallTile[]> {
  let tiles: readonly CallTile[] = []
  return derived([session.state, room.state, media.state, share.state, people], () => {
    const { stream, camOn, micOn } = media.state.get()
    const own = { name: session.state.get().name, stream, camOn, micOn, screenStream: share.state.get().screenStream }
    const before = tiles
    tiles = buildTiles(own, room.state.get().participants.values(), people.get()).map((tile) =>
      patched(before.find(({ id }) => id === tile.id) ?? tile, tile),
    )
    return tiles
  })
}

export function createCallView(sources: CallSources) {
  const tiles = tilesOf(sources)
  const arrangement = createStore(FIRST_ARRANGEMENT)
  const outputVolume = createStore(loadOutputVolume())
  const draft = createStore('')
  const popout = createStreamPopout(window.palvorin?.popout)
  const arrange = (changes: Partial<Arrangement>) => arrangement.update((now) => patched(now, changes))

  function followTiles(all: readonly CallTile[]) {
    arrangement.update((now) => pruned(now, all))
    const poppedId = popout.activeId.get()
    if (poppedId === null) return
    const popped = all.find(({ id }) => id === poppedId)
    if (popped) popout.repoint(popped.videoTrack)
    else popout.close()
  }

  /** The screen stays through a change from one call to another, whose people the words weren't for. */
  function followCall() {
    const { state } = sources.session
    let current = state.get().clientId
    return state.subscribe(() => {
      const { clientId } = state.get()
      if (clientId !== current) draft.set('')
      current = clientId
    })
  }

  return {
    tiles,
    arrangement,
    outputVolume,
    popout,
    /** Of the room's chat. It outlives the side panel, but not the call. */
    draft,
    setLayout: (layout: Arrangement['layout']) => arrange({ layout }),
    pin: (pinned: string | null) => arrange({ pinned, layout: 'speaker' }),
    toggleVideo: (tileId: string) => arrangement.update((now) => withVideoToggled(now, tileId)),
    setOutputVolume(volume: number) {
      outputVolume.set(volume)
      saveOutputVolume(volume)
    },
    /** Returns the function that stops it. */
    start: () => endAll(popout.start(), watch(tiles, followTiles), followCall()),
  }
}

export interface CallView extends CallSources, ReturnType<typeof createCallView>, Pick<SinkEvents, 'onSinkError'> {
  voices: Source<MonitorResult>
  sinkId: string
  minimized: boolean
  pageHidden: boolean
  onLeave(): void
}

export const CallViewContext = createContext<CallView | null>(null)

export function useCallView(): CallView {
  const view = useContext(CallViewContext)
  if (!view) throw new Error('useCallView needs a CallScreen around it')
  return view
}
