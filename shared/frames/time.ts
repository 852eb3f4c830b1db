// Leave, sick reports and schedules.

/** Something happened to a leave, sick or schedule request that concerns the person. */
export interface TimeNotice {
  kind: 'request' | 'escalated' | 'nudge' | 'step' | 'absence' | 'cancelled' | 'decided' | 'expiry'
  communityId: string
  item: { id: string; fromDay: string }
}

export interface TimeNoticeNames {
  subjectName?: string
  byName?: string
}
