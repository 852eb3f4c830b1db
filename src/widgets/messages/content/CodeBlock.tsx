/*
 * Draws a code block with a copy button, and folds it when it is tall. The height is measured
 * once, after mounting; from then on only the toggle changes the fold. What is copied comes from
 * the drawn element, so folding doesn't shorten it.
 */
import { type ComponentProps, type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ExtraProps } from 'react-markdown'
import { classNames, useCopyFeedback } from '../../../ground/ui/controls/index.ts'

/** As in content.css. */
const COLLAPSED_MAX_PX = 180
/** A toggle that hides less than this costs more than it saves. */
const MIN_HIDDEN_PX = 24

/**
 * A mouse press would by default move the focus to the button and could clear the selected text.
 */
const keepFocusAndSelection = (event: MouseEvent) => event.preventDefault()

export function CodeBlock({ node: _node, ...attributes }: ComponentProps<'pre'> & ExtraProps) {
  const pre = useRef<HTMLPreElement>(null)
  // Undefined means that the block is short: it then gets neither the class nor a toggle.
  const [fold, setFold] = useState<'collapsed' | 'expanded'>()
  const { copied, copy } = useCopyFeedback()
  const expanded = fold === 'expanded'

  useLayoutEffect(() => {
    // With 180 and 24, a block of 204 pixels stays open and one of 205 folds. As a layout effect,
    // this runs before the browser paints, so a tall block isn't seen to shrink.
    if (pre.current && pre.current.scrollHeight > COLLAPSED_MAX_PX + MIN_HIDDEN_PX) setFold('collapsed')
  }, [])

  return (
    <div className={classNames('md-pre-wrap', fold && 'collapsible', fold)} dir="ltr">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard */}
      <pre {...attributes} ref={pre} tabIndex={0} />
      <button
        type="button"
        className="md-copy"
        title="Copy code"
        aria-label="Copy code"
        onMouseDown={keepFocusAndSelection}
        // Pasted into a terminal, a last line feed would run the command.
        onClick={() => copy(pre.current?.textContent.replace(/\n$/, '') ?? '')}
      >
        {copied ? 'Copied' : 'Copy'}
      </button>
      {fold && (
        <button
          type="button"
          className="md-expand"
          aria-expanded={expanded}
          onMouseDown={keepFocusAndSelection}
          onClick={() => setFold(expanded ? 'collapsed' : 'expanded')}
        >
          {expanded ? 'Show less' : 'Show more'}
        </button>
      )}
    </div>
  )
}
