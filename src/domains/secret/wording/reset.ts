/*
 * Words a pending reset and the attempt to stop it, so that the settings pane and the banner
 * agree.
 */
import { relativeRemaining } from '../../../../shared/days.ts'

/**
 * Returns no closing full stop: some callers add one, others continue the sentence.
 */
export const secretResetWhen = (landsAt: number, now = Date.now()): string =>
  relativeRemaining('Takes effect', landsAt, now, true)

export const VETO_TEXT = {
  cancel: 'Stop this reset',
  cancelling: 'Stopping…',
  cancelled: 'Cancelled. Change your password if you didn’t ask for it.',
  failed: 'Couldn’t stop it from here. Try again, or stop it from another of your devices.',
}

export const secretPendingResetBanner = (landsAt: number, now = Date.now()) => ({
  message: `Someone asked to start your secret chats fresh. ${secretResetWhen(landsAt, now)}. If that wasn’t you, stop it, then change your password.`,
  ...VETO_TEXT,
})
