export { ControlSurface } from './ControlSurface.tsx'
export { ControlToolbar } from './ControlToolbar.tsx'
