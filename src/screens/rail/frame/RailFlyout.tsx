import { autoUpdate, hide, offset, shift, useFloating } from '@floating-ui/react-dom'
import { type ComponentProps, useCallback, useState } from 'react'
import { patched } from '../../../ground/state/records.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { Layer } from '../../../ground/ui/overlay/index.ts'

const MIDDLEWARE = [offset(12), shift({ padding: 8 }), hide()]

type Attention = 'hovered' | 'focused'

/** One icon is labelled: the one under the pointer, else the one with the keyboard's focus. */
const icons = createStore<Record<Attention, Element | null>>({ hovered: null, focused: null })

const note = (how: Attention, icon: Element | null) => icons.update((held) => patched(held, { [how]: icon }))

function forget(how: Attention, icon: Element) {
  if (icons.get()[how] === icon) note(how, null)
}

/** A button of the rail that has no visible text. Without a `flyout` it shows no label. */
export function LabelledIcon({ flyout, ...button }: ComponentProps<'button'> & { flyout: string | null }) {
  const [element, setElement] = useState<Element | null>(null)
  const labelled = useSelected(icons, ({ hovered, focused }) => element !== null && element === (hovered ?? focused))

  const attach = useCallback((icon: HTMLButtonElement) => {
    setElement(icon)
    // An icon that is removed fires no leave or blur event.
    return () => {
      forget('hovered', icon)
      forget('focused', icon)
    }
  }, [])

  return (
    <>
      <button
        {...button}
        ref={attach}
        type="button"
        onPointerEnter={({ currentTarget: icon }) => note('hovered', icon)}
        onPointerLeave={({ currentTarget: icon }) => forget('hovered', icon)}
        onFocus={({ currentTarget: icon }) => note('focused', icon.matches(':focus-visible') ? icon : null)}
        onBlur={({ currentTarget: icon }) => forget('focused', icon)}
      />
      {labelled && element && flyout && <RailFlyout anchor={element} label={flyout} />}
    </>
  )
}

/** Hidden from screen readers: the icon carries its own name. */
function RailFlyout({ anchor, label }: { anchor: Element; label: string }) {
  const { refs, floatingStyles, middlewareData } = useFloating({
    elements: { reference: anchor },
    placement: 'right',
    strategy: 'fixed',
    middleware: MIDDLEWARE,
    whileElementsMounted: autoUpdate,
  })
  const visibility = middlewareData.hide?.referenceHidden ? 'hidden' : undefined
  return (
    <Layer>
      <div ref={refs.setFloating} className="tooltip" style={{ ...floatingStyles, visibility }} aria-hidden>
        {label}
      </div>
    </Layer>
  )
}
