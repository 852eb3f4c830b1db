// A save dialog for a person at a display: a small window in which the path is typed.
import { existsSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { getPath } from '../paths.ts'
import { openBox } from './box-window.ts'
import { showMessageWindow } from './message-window.ts'

const SIZE = { width: 640, height: 170 }

/** Runs in the window's own page. The empty text cancels. */
function drawSaveForm(path: string): Promise<string> {
  document.title = 'Save as'
  document.body.innerHTML = `<form style="margin: 24px; font: 14px / 20px system-ui">
    <label>Save as <input required style="width: 100%; box-sizing: border-box; padding: 6px"></label>
    <p style="text-align: end"><button type="reset">Cancel</button> <button>Save</button></form>`
  const field = document.querySelector('input')
  if (field) field.value = path
  field?.focus()
  return new Promise((answer) => {
    addEventListener('keydown', ({ key }) => key === 'Escape' && answer(''))
    addEventListener('reset', () => answer(''))
    addEventListener('submit', (event) => {
      event.preventDefault()
      answer(field?.value ?? '')
    })
  })
}

async function typedPath(suggested: string): Promise<string> {
  const { answer, close } = openBox(SIZE, drawSaveForm, suggested)
  const path = await answer
  close()
  return path ?? ''
}

const mayReplace = (path: string) =>
  new Promise<boolean>((answer) => {
    const box = {
      title: 'Save as',
      message: `Replace ${basename(path)}?`,
      detail: path,
      buttons: ['Cancel', 'Replace'],
    }
    const takeDown = showMessageWindow(box, ({ button }) => {
      answer(button === 'Replace')
      takeDown()
    })
  })

/** Returns the chosen path, or the empty text. */
export async function askWhereToSave(defaultPath = ''): Promise<string> {
  const folder = getPath(existsSync(getPath('downloads')) ? 'downloads' : 'home')
  const typed = await typedPath(resolve(folder, defaultPath))
  const path = typed && resolve(folder, typed)
  return !existsSync(path) || (await mayReplace(path)) ? path : askWhereToSave(path)
}
