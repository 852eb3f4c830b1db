const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

export function formatBytes(count: number): string {
  if (!Number.isFinite(count) || count <= 0) return '0 B'
  let value = count
  let unit = 0
  for (; value >= 1024 && unit < BYTE_UNITS.length - 1; unit++) value /= 1024
  return `${unit === 0 || value >= 100 ? Math.round(value) : Math.round(value * 10) / 10} ${BYTE_UNITS[unit]}`
}

/** Whether attachments are kept by retention tier in that conversation. */
export const mediaTierApplies = (ref: string, channelEpochs: boolean): boolean =>
  ref.startsWith('dm:') || ref.startsWith('group:') || (channelEpochs && ref.startsWith('chan:'))

const STORED_IMAGE_TYPE = /^image\/(webp|jpeg|png|gif)$/

/** A picture's extension in the media store, which keeps no "bin". */
export const extForMime = (mime: string): string => STORED_IMAGE_TYPE.exec(mime)?.[1] ?? 'bin'
