// The limits of events and of company time, on which the page and the service must agree. A count of days includes
// both ends.

export const MAX_EVENT_TITLE_LEN = 128
export const MAX_EVENT_DESCRIPTION_LEN = 600
export const MAX_EVENT_INVITEES = 50
/** The communities that one retry of "my-events-req" may name. */
export const MY_EVENTS_RETRY_MAX = 100
/** A longer timed event is a marker, without call or reminder, and can't repeat. */
export const MAX_EVENT_DURATION_SEC = 86_400
export const MAX_EVENT_SPAN_DAYS = 31
/** An event's call is open from this long before its start until this long after its end. */
export const EVENT_JOIN_GRACE_SEC = 900

export const MINUTES_PER_DAY = 1440
export const MAX_BLOCKS_PER_DAY = 6
export const MAX_CONTRACTED_WEEKLY_MINUTES = 7 * MINUTES_PER_DAY
/** The days that one change of hours may touch. */
export const MAX_CHANGE_DAYS = 14
export const MAX_SCHEDULE_NOTE_LEN = 300
/** The longest day that members may give themselves: the daily maximum of the Dutch Working Hours Act. */
export const MAX_SELF_DAY_MINUTES = 12 * 60
/** Less rest between two working days is warned of, not refused. */
export const MIN_DAILY_REST_MINUTES = 11 * 60
export const SCHEDULE_HORIZON_DEFAULT_DAYS = 90
/** Also how far ahead an employer may edit a member's day, whatever the company's horizon. */
export const SCHEDULE_HORIZON_MAX_DAYS = 730
export const EMPLOYER_EARLIEST_DAY = '1900-01-01'
export const RECENT_CORRECTIONS_DAYS = 90
export const MAX_RECENT_CORRECTIONS_LISTED = 100
export const MAX_DEVIATION_RANGE_DAYS = 400
export const MAX_WORKING_RULE_SETS_PER_COMMUNITY = 20
export const MAX_WORKING_RULES_NAME_LEN = 40
export const MAX_WORKING_RULE_BLOCKS_PER_DAY = MAX_BLOCKS_PER_DAY

export const LEAVE_YEAR_MIN = 2000
export const LEAVE_YEAR_MAX = 2200
export const MAX_LEAVE_TYPE_NAME_LEN = 40
export const MAX_LEAVE_ENTITLEMENT_MINUTES = 366 * MINUTES_PER_DAY
export const MAX_LEAVE_REQUEST_DAYS = 92
export const MAX_TEAM_ABSENCE_RANGE_DAYS = 92
export const MAX_PENDING_LEAVE_REQUESTS_PER_MEMBER = 5
/** Leave that comes out of the balance is overdue once it has waited this long for a decision. */
export const LEAVE_DECISION_DAYS = 14
export const MAX_HR_APPROVED_LEAVE_LISTED = 20
export const LEAVE_CARRY_CAP_MAX_MINUTES = 2000 * 60
/** Means the end of the year. */
export const LEAVE_CARRY_EXPIRY_MAX_MONTHS = 12
export const LEAVE_CARRY_EXTRA_EXPIRY_MAX_MONTHS = 120

export const WORK_LOCATION_PAST_DAYS = 7
/** Of one write. */
export const MAX_WORK_LOCATION_SET_DAYS = 92
/** Of one read. */
export const MAX_WORK_LOCATION_RANGE_DAYS = 42
export const MAX_WORK_PLACE_LEN = 60
export const MAX_WORK_OFFICE_NAME_LEN = 40
export const MAX_WORK_OFFICES_PER_COMMUNITY = 20
export const MAX_WORK_PATTERN_ENTRIES = 14
export const WORK_LIMIT_MAX_REMOTE_DAYS = 6

export const MAX_HOLIDAY_CALENDARS_PER_COMMUNITY = 10
export const MAX_HOLIDAY_RULES_PER_CALENDAR = 80
export const MAX_HOLIDAY_CALENDAR_NAME_LEN = 40
export const MAX_HOLIDAY_NAME_LEN = 60
export const HOLIDAY_EVERY_N_MAX = 50
