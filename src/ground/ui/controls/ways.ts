const LEADS_AWAY_ATTR = 'data-leads-away'

/**
 * For a button that leads to another place, such as another conversation. Words after a click that missed it are for that
 * place, and a second press isn't for what has come under the hand.
 */
export const LEADS_AWAY = { [LEADS_AWAY_ATTR]: '' }

export const WAY_OUT = `[${LEADS_AWAY_ATTR}]`
export const WAY_ELSEWHERE = `nav :is(a, button, [role="button"]), ${WAY_OUT}`
