/** After a removal whose new list of devices never reached the server. */
export const secretStillListedText = (here: string) =>
  `This ${here}’s secret-chats keys were deleted, but it couldn’t be taken off your devices. Remove it from another of your devices.`

/** The question at sign-out. `here` is the word for this device, such as "computer". */
export const secretSignOutText = (here: string, soleDevice = false) => ({
  title: `Keep secret chats on this ${here}?`,
  body: soleDevice
    ? 'This is the only device that can read your secret chats. If you remove them, nobody can read your earlier secret messages any more, your secret chats can only be started fresh, and your friends will see your safety number change. If you keep them, they’re here when you sign back in.'
    : `If you keep them, they’re here when you sign back in. If you remove them, this ${here} can no longer read new secret messages and its secret-chats keys are deleted.`,
  remove: 'Remove them',
  keep: 'Keep them',
})
