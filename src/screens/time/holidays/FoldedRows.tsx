/*
 * Shows a list of rules with the observances folded away, and a button to unfold them only if
 * there are some.
 */
import { type ReactNode, useState } from 'react'
import { RowAction, Rows } from '../common/index.ts'

interface FoldedRowsProps<Rule> {
  label: string
  rules: readonly Rule[]
  typeOf(rule: Rule): string | undefined
  children(rule: Rule): ReactNode
}

/** The days of a country's list. Those that are only observed show when asked for. */
export function FoldedRows<Rule>({ label, rules, typeOf, children }: FoldedRowsProps<Rule>) {
  const [more, setMore] = useState(false)
  // A rule without a type counts as usual. Of 12 rules with 3 observances, 9 show and the button
  // offers 3 more. Unfolding returns to `rules` itself, so they appear in their original places.
  const usual = rules.filter((rule) => typeOf(rule) !== 'observance')
  const shown = more ? rules : usual
  return (
    <>
      {shown.length > 0 && <Rows label={label}>{shown.map(children)}</Rows>}
      {usual.length < rules.length && (
        <RowAction aria-expanded={more} onClick={() => setMore(!more)}>
          {more ? 'Show fewer' : `Show more (${rules.length - usual.length})`}
        </RowAction>
      )}
    </>
  )
}
