import { notBuilt } from '../state/later.ts'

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

type NoticeWording = (notice: TimeNotice, names: TimeNoticeNames, today: string) => { title: string; body: string }

export const timeNoticeLines: NoticeWording = notBuilt
