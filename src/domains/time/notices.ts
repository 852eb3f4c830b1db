import type { TimeNotice, TimeNoticeNames } from '../../../shared/frames/index.ts'
import { notBuilt } from '../../ground/state/later.ts'

type NoticeWording = (notice: TimeNotice, names: TimeNoticeNames, today: string) => { title: string; body: string }

export const timeNoticeLines: NoticeWording = notBuilt
