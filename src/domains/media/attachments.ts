// The shared rules that the page's other rooms use most.
export { formatBytes, formatVideoDuration } from '../../../shared/media/labels.ts'
export { mediaTierApplies } from '../../../shared/media/retention.ts'
export { extForMime } from '../../../shared/media/store-names.ts'
