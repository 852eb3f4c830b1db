export const droppedAttachmentsLabel = (count: number): string =>
  count === 1 ? '1 image not forwarded' : `${count} images not forwarded`
