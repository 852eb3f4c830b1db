// The format of the files that leave for payroll.

const BYTE_ORDER_MARK = '\ufeff'
/** A spreadsheet would run a cell that begins like this. */
const FORMULA_LEAD = /^[=+\-@\t\r]/
const MAX_SLUG_LEN = 40

/** Some spreadsheets split at semicolons whatever the quotes say, so none is written. */
export function csvCell(text: string | null): string {
  if (text === null) return ''
  const line = text.replaceAll(';', ',').replace(/[\r\n]+/g, ' ')
  return `"${(FORMULA_LEAD.test(line) ? `'${line}` : line).replaceAll('"', '""')}"`
}

export const hoursCell = (minutes: number | null): string =>
  minutes !== null && Number.isFinite(minutes) ? (Math.round((minutes * 100) / 60) / 100).toFixed(2) : ''

/** The lines hold finished cells. */
export const csvFile = (header: readonly string[], lines: readonly string[][]): string =>
  BYTE_ORDER_MARK + [header.map(csvCell), ...lines].map((cells) => `${cells.join(',')}\r\n`).join('')

export const fileSlug = (name: string): string =>
  name
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^\w-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, MAX_SLUG_LEN) || 'export'
