// The lists that the server knows: the countries, and the holidays of one country or region.
import { useEffect, useRef, useState } from 'react'
import type { HolidayPlace, HolidayTemplateFrame } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useTimeApi } from '../sync.ts'
import { usePreview } from '../use-preview.ts'

const COUNTRY_REASKS = 3

export function useTemplateAsk(communityId: string) {
  const request = useTimeApi((api) => api.requestHolidayTemplate)
  const { waiting, expect, cancel } = usePreview('holiday-template-preview')
  const ask = useStable(
    (
      of: { country?: string; region?: string },
      onAnswer: (frame: HolidayTemplateFrame) => void,
      onTimeout?: () => void,
    ) => {
      const nonce = crypto.randomUUID()
      expect(nonce, onAnswer, onTimeout)
      request(communityId, nonce, of.country, of.region)
    },
  )
  return { waiting, ask, cancel }
}

/** Sorted by name; null until the list has come. `retry` asks again while it hasn't. */
export function useHolidayCountries(communityId: string) {
  const [countries, setCountries] = useState<readonly HolidayPlace[] | null>(null)
  const { ask } = useTemplateAsk(communityId)
  const reasks = useRef(0)
  const retry = useStable((): void => {
    if (countries) return
    ask(
      {},
      (answer) => setCountries(answer.countries?.toSorted((a, b) => a.name.localeCompare(b.name)) ?? null),
      () => reasks.current++ < COUNTRY_REASKS && retry(),
    )
  })
  const connection = useTimeApi((api) => api.connection)
  useEffect(() => void (connection >= 0 && retry()), [connection, retry])
  return { countries, retry }
}
