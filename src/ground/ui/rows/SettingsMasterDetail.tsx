import type { ReactNode } from 'react'
import { classNames } from '../controls/index.ts'

interface SettingsMasterDetailProps {
  master: ReactNode
  detail: ReactNode
  /** Switches between the two where there is room for one column only. */
  bar?: ReactNode
  /** Which of the two that one column shows. */
  view?: 'detail' | 'master'
  /** The list's anchor for the settings search. */
  masterId?: string
  className?: string
}

export function SettingsMasterDetail(props: SettingsMasterDetailProps) {
  const { master, detail, bar, view = 'detail', masterId, className } = props
  return (
    <div ref={followScrollerHeight} className={classNames('master-detail', className)} data-view={view}>
      <div className="columns">
        {bar && <div className="bar">{bar}</div>}
        <aside className="master" data-setting-id={masterId}>
          {master}
        </aside>
        <div className="detail">{detail}</div>
      </div>
    </div>
  )
}

function scrollerAround({ parentElement: parent }: HTMLElement): HTMLElement | null {
  if (!parent) return null
  return ['auto', 'scroll'].includes(getComputedStyle(parent).overflowY) ? parent : scrollerAround(parent)
}

// The list sticks, and scrolls by itself: for that its stylesheet must know how much of the pane is in sight.
function followScrollerHeight(box: HTMLElement | null) {
  const scroller = box && scrollerAround(box)
  if (!box || !scroller) return
  const write = () => box.style.setProperty('--set-md-vis', `${scroller.clientHeight}px`)
  write()
  const observer = new ResizeObserver(write)
  observer.observe(scroller)
  return () => observer.disconnect()
}
