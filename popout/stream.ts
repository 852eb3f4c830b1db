import { POPOUT_PORT_MESSAGE, type PopoutMessage } from '../shared/popout.ts'
import rules from './popout.css?inline'
import { addStyleSheet, element, popoutRoot } from './view.ts'

/** Paints the frames that the main page sends. */
export function startStreamPopout(): void {
  const root = popoutRoot()
  if (!root) throw new Error('popout-root missing')
  addStyleSheet(rules)
  const canvas = Object.assign(element('canvas'), { id: 'popout-canvas', hidden: true })
  const status = Object.assign(element('p', 'Connecting to the stream…'), { id: 'popout-status', role: 'status' })
  const context = canvas.getContext('2d', { alpha: false })
  root.append(canvas, status)

  function showPicture(shown: boolean) {
    canvas.hidden = !shown
    status.hidden = shown
  }

  function receive(message: PopoutMessage, port: MessagePort) {
    if (message.type === 'frame') {
      const { w, h, buf } = message
      port.postMessage({ type: 'ack' })
      if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h })
      context?.putImageData(new ImageData(new Uint8ClampedArray(buf), w, h), 0, 0)
      if (canvas.hidden) showPicture(true)
    } else if (message.type === 'title') {
      document.title = message.title
    } else if (message.type === 'end') {
      status.textContent = 'The stream ended.'
      showPicture(false)
    }
  }

  // The bridge script hands over the port.
  window.addEventListener('message', ({ data, ports: [port], source }) => {
    if (source === window && data === POPOUT_PORT_MESSAGE && port) port.onmessage = (event) => receive(event.data, port)
  })
}
