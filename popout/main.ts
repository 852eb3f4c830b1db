import { POPOUT_PORT_MESSAGE } from '../shared/popout.ts'

// The bridge script hands over the port on which the main page sends a call's video.
window.addEventListener('message', ({ data, ports, source }) => {
  if (source === window && data === POPOUT_PORT_MESSAGE) ports[0]?.start()
})
