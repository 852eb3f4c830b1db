/*
 * Fetches the code of each calendar page by its own dynamic import.
 */
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const CalendarPage = lazyScreen(() => import('./page/CalendarPage.tsx').then((m) => m.CalendarPage))

export const MyCalendarPage = lazyScreen(() => import('./mine/MyCalendarPage.tsx').then((m) => m.MyCalendarPage))
