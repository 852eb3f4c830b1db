// The header's controls that both calendars have.
import ChevronLeft from 'lucide-react/icons/chevron-left'
import ChevronRight from 'lucide-react/icons/chevron-right'
import type { ReactNode } from 'react'
import { Button, classNames, IconButton, RadioButtons, REPEATABLE } from '../../../ground/ui/controls/index.ts'
import styles from './Frame.module.css'
import type { Paging } from './paging.ts'

interface HeaderProps {
  paging: Paging
  /** Whose calendar it is. */
  subtitle: string
  /** Before "Today". */
  lead?: ReactNode
  /** Before the views. */
  children?: ReactNode
}

/**
 * Holds no state: each press goes to `paging`, and the new title and chosen view come back with
 * the next render. The heading carries `paging.titleId`, so that another element can take its name
 * from it. Two headers drawn from one `paging` would repeat that id on the page.
 */
export function Header({ paging, subtitle, lead, children }: HeaderProps) {
  // The key shown is the one that `pageKeys` listens to, as both read it from `paging.offered`: an
  // entry with the key 'x' shows X. It is hidden from screen readers, which get the label alone.
  const options = paging.offered.map(({ view, label, key }) => ({
    value: view,
    label: (
      <>
        {label}
        <kbd className={styles.key} aria-hidden>
          {key.toUpperCase()}
        </kbd>
      </>
    ),
  }))
  return (
    <header className={styles.head}>
      <div className={styles.when}>
        {lead}
        <Button type="button" variant="ghost" onClick={paging.goToday}>
          Today
        </Button>
        <span className={styles.steps} {...REPEATABLE}>
          <IconButton icon={ChevronLeft} label="Previous" onClick={() => paging.step(-1)} />
          <IconButton icon={ChevronRight} label="Next" onClick={() => paging.step(1)} />
        </span>
        <h1 id={paging.titleId} aria-live="polite">
          {paging.title}
        </h1>
        <span className={classNames('cut', styles.of)} title={subtitle}>
          {subtitle}
        </span>
      </div>
      <div className={styles.what}>
        {children}
        <RadioButtons label="View" options={options} value={paging.view} onPick={paging.pickView} />
      </div>
    </header>
  )
}
