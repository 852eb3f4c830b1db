import { serveEmitter } from '../events.ts'
import { serveClass } from '../serve.ts'
import { announce } from './announce.ts'

const SHOW_TAKES_MS = 20

/** Those on the screen now, oldest first. */
export const showing = new Set<Electron.Notification>()
/** Every one that was ever shown. */
export const shown: Electron.Notification[] = []

function createNotification(wanted: Electron.NotificationConstructorOptions = {}) {
  const { title = '', body = '', silent = false, timeoutType = 'default', toastXml = '' } = wanted
  let isShown = false
  const notification: Electron.Notification = serveEmitter<Electron.Notification>('Notification', {
    title,
    body,
    silent,
    timeoutType,
    toastXml,
    show() {
      showing.add(notification)
      shown.push(notification)
      announce(`Notification: ${title}`)
      setTimeout(() => {
        isShown = true
        notification.emit('show')
      }, SHOW_TAKES_MS)
    },
    // Closing from the program raises no event. As on Windows, it does nothing before 'show'.
    close: () => void (isShown && showing.delete(notification)),
  })
  return notification
}

export const Notification = serveClass<typeof Electron.Notification>('Notification', createNotification, {
  isSupported: () => true,
})
