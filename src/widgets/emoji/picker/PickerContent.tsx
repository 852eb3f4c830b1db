import Search from 'lucide-react/icons/search'
import { type KeyboardEvent, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { EmojiEntry } from '../../../../shared/emoji/catalogue.ts'
import { applySkinTone } from '../../../../shared/emoji/skin-tones.ts'
import { bumpEmojiUsage, emojiSkinTone, setEmojiSkinTone } from '../../../ground/prefs/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped, isComposing } from '../../../ground/ui/overlay/index.ts'
import { Emoji } from '../Emoji.tsx'
import type { EmojiPickerProps } from './EmojiPicker.tsx'
import { focusFirstVisibleCell, keepFocus, moveByArrow } from './focus.ts'
import type { Section } from './layout.ts'
import styles from './PickerContent.module.css'
import { iconOf, loadSections, searchSections } from './sections.ts'
import { ToneButton } from './ToneButton.tsx'
import { useVirtualList } from './use-virtual-list.ts'
import { VirtualRows } from './VirtualRows.tsx'

export function PickerContent({ onPick }: EmojiPickerProps) {
  const [sections] = useState(loadSections)
  const [tone, setTone] = useState(emojiSkinTone)
  const [text, setText] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const query = text.trim()
  const shown = useMemo(() => (query ? searchSections(query) : sections), [query, sections])
  const { rows, height, activeKey, showSection } = useVirtualList(list, shown, query !== '')

  useEffect(() => field.current?.focus({ preventScroll: true }), [])
  // Scrolling may take away the row that had the focus.
  useEffect(() => focusIfDropped(field.current))

  const pick = useStable(({ char }: EmojiEntry) => {
    bumpEmojiUsage(char)
    onPick(applySkinTone(char, tone))
  })
  const chooseTone = (chosen: number) => {
    setTone(chosen)
    setEmojiSkinTone(chosen)
  }
  const enterList = () => focusFirstVisibleCell(list.current)
  const openSection = (key: number) => {
    showSection(key)
    setText('')
  }

  return (
    <>
      <div className={styles.head}>
        <SearchBox ref={field} text={text} onChange={setText} onDown={enterList} />
        <ToneButton tone={tone} onChange={chooseTone} />
      </div>
      <Tabs sections={sections} activeKey={activeKey} tone={tone} onOpen={openSection} onLeave={enterList} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the buttons inside */}
      <div ref={list} className={styles.list} onKeyDown={(event) => moveByArrow(event, field.current)}>
        <div className={styles.spacer} style={{ height }}>
          <VirtualRows rows={rows} tone={tone} onPick={pick} />
        </div>
        <p role="status" className={styles.none}>
          {shown.length === 0 && 'No emoji found.'}
        </p>
      </div>
    </>
  )
}

interface SearchBoxProps {
  ref: RefObject<HTMLInputElement | null>
  text: string
  onChange(text: string): void
  onDown(): void
}

function SearchBox({ ref, text, onChange, onDown }: SearchBoxProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' || isComposing(event)) return
    event.preventDefault()
    onDown()
  }
  return (
    <div className="input-wrap grow">
      <Search className="icon" aria-hidden />
      <input
        ref={ref}
        className="input"
        aria-label="Search emoji"
        placeholder="Search emoji"
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
    </div>
  )
}

interface TabsProps {
  sections: readonly Section[]
  /** During a search it is the key of the results, which have no tab. */
  activeKey: number | undefined
  tone: number
  onOpen(key: number): void
  /** Returns whether the list took the focus. */
  onLeave(): boolean
}

function Tabs({ sections, activeKey, tone, onOpen, onLeave }: TabsProps) {
  // By itself, Tab would enter the list at its first drawn row, far above the section that was just chosen.
  const onKeyDown = (event: KeyboardEvent) => {
    const tabsOut = event.key === 'Tab' && !event.shiftKey && event.target === event.currentTarget.lastElementChild
    if ((tabsOut || event.key === 'ArrowDown') && onLeave()) event.preventDefault()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: these are no fields of a form
    <div role="group" aria-label="Emoji categories" className={styles.tabs} onKeyDown={onKeyDown}>
      {sections.map((section) => (
        <button
          key={section.key}
          type="button"
          className={classNames('bare', styles.tab)}
          title={section.label}
          aria-label={section.label}
          aria-pressed={section.key === activeKey}
          onMouseDown={keepFocus}
          onClick={() => onOpen(section.key)}
        >
          <Emoji char={applySkinTone(iconOf(section), tone)} />
        </button>
      ))}
    </div>
  )
}
