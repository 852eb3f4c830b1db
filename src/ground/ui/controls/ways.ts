const LEADS_AWAY_ATTR = 'data-leads-away'

/** For a button inside a conversation that leads to another one: words after a click that missed it are for that one. */
export const LEADS_AWAY = { [LEADS_AWAY_ATTR]: '' }

export const WAY_OUT = `[${LEADS_AWAY_ATTR}]`
export const WAY_ELSEWHERE = `nav :is(a, button, [role="button"]), ${WAY_OUT}`
