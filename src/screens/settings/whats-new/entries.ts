/*
 * Turns the text of the release notes into entries and picks those above a given version. Parsing
 * sorts them newest first, and filtering keeps that order.
 */
import { cmpVersion } from '../../../../shared/version.ts'

export interface WhatsNewEntry {
  version: string
  date: string
  /** Chat markdown. */
  body: string
}

const ENTRY_HEADING = /^##\s*\[([^\]]+)\]\s*-\s*(\S.*)$/
const RELEASE_VERSION = /^\d+\.\d+/

/** The releases of the text, newest first. What stands above the first one is left out. */
export function parseWhatsNew(text: string): WhatsNewEntry[] {
  const found: { version: string; date: string; lines: string[] }[] = []
  for (const line of text.split(/\r?\n/)) {
    const [, version, date] = ENTRY_HEADING.exec(line) ?? []
    if (version && date) found.push({ version: version.trim(), date: date.trim(), lines: [] })
    else found.at(-1)?.lines.push(line)
  }
  // Filtered only after all lines are collected: a heading such as [Unreleased] must first gather
  // its own lines, so that they leave with it instead of landing in the release above.
  return found
    .filter(({ version }) => RELEASE_VERSION.test(version))
    .map(({ version, date, lines }) => ({ version, date, body: lines.join('\n').trim() }))
    .sort((a, b) => cmpVersion(b.version, a.version))
}

export const entriesSince = (entries: readonly WhatsNewEntry[], version?: string | null) =>
  version ? entries.filter((entry) => cmpVersion(entry.version, version) > 0) : entries
