/*
 * Draws a resizable split page, and apart from it the states an area can be in when it has nothing
 * ordinary to show: empty, failed, or unable to make a QR code. The split page holds real sizing
 * state through its hook; the states are fixed.
 */
import Users from 'lucide-react/icons/users'
import { useId, useRef } from 'react'
import { Button } from '../../../src/ground/ui/controls/index.ts'
import { Avatar, avatarGrad } from '../../../src/ground/ui/identity/index.ts'
import {
  CommunityNoChannels,
  EmptyState,
  ErrorBoundary,
  PaneSeam,
  paneStyle,
  QrCode,
  usePaneSize,
} from '../../../src/ground/ui/panes/index.ts'
import { Flow, noop, Sheet, Specimen } from './layout.tsx'

export function Panes() {
  // The hook is given the row that holds both columns, so the ref must stay on that outer element.
  const row = useRef<HTMLDivElement>(null)
  // Ties the seam to the column it resizes: the same id goes on the side pane and into the seam's
  // controls.
  const railId = useId()
  // The seam can be missing, and then the column keeps its width without a handle.
  const rail = usePaneSize('railColumn', row)
  return (
    <div ref={row} className="split">
      <div id={railId} className="side" style={paneStyle(rail.width)}>
        {rail.width} px
        {rail.seam && <PaneSeam api={rail.seam} edge="end" label="Resize sidebar" controls={railId} />}
      </div>
      <div className="main">
        <header className="page-head">
          <h2 style={{ font: 'var(--type-title)', marginRight: 'auto' }}>Friends</h2>
          <Button variant="primary">Add friend</Button>
        </header>
        <div className="tabs" role="tablist" aria-label="Friends">
          {['Online', 'All', 'Pending'].map((name) => (
            <button key={name} type="button" className="tab" role="tab" aria-selected={name === 'All'}>
              {name}
            </button>
          ))}
        </div>
        <EmptyState icon={<Users />} title="No friends yet">
          <Button className="link">Add someone</Button> by their <b>Name#1234</b> handle.
        </EmptyState>
      </div>
    </div>
  )
}

/**
 * Throws while rendering, which is where an error boundary can catch it; an error from an event
 * handler would not reach one.
 */
function Faulty(): never {
  throw new Error('This specimen fails on purpose')
}

/**
 * A QR code holds at most 2,953 bytes, and 4,000 lower-case letters go past that, so the second
 * one shows the fallback.
 */
export const States = () => (
  <Sheet>
    <Specimen title="Empty, with an action">
      <CommunityNoChannels canManage onCreate={noop} />
    </Specimen>
    <Specimen title="Empty, with an avatar">
      <EmptyState icon={<Avatar name="Ilvo" accent={avatarGrad('violet')} />} title="Ilvo">
        This is the start of your conversation.
      </EmptyState>
    </Specimen>
    <Specimen title="A faulty area">
      <ErrorBoundary>
        <Faulty />
      </ErrorBoundary>
    </Specimen>
    <Specimen title="QR code, and a text too long for one">
      <Flow>
        <QrCode value="https://palvorin.example/get" size={148} />
        <QrCode value={'x'.repeat(4000)} size={148} />
      </Flow>
    </Specimen>
  </Sheet>
)
