// Handles are declared as signed integers, so they arrive as plain numbers.
import koffi from 'koffi'
import { dll } from '../dll.ts'

const user = dll('user32.dll')
const kernel = dll('kernel32.dll')
const dwm = dll('dwmapi.dll')

koffi.struct('POINT', { x: 'int', y: 'int' })

export const sendInput = user('uint SendInput(uint count, void *events, int eventSize)')
export const mapVirtualKey = user('uint MapVirtualKeyW(uint code, uint direction)')
export const systemMetric = user('int GetSystemMetrics(int which)')
export const foregroundWindow = user('intptr GetForegroundWindow()')
export const windowAt = user('intptr WindowFromPoint(POINT point)')
export const ancestor = user('intptr GetAncestor(intptr window, uint which)')
export const childOfClass = user('intptr FindWindowExW(intptr parent, intptr after, str16 className, str16 title)')
export const windowOwner = user('uint GetWindowThreadProcessId(intptr window, void *pid)')
export const outerRect = user('int GetWindowRect(intptr window, void *edges)')
export const windowAttribute = dwm('int DwmGetWindowAttribute(intptr window, uint which, void *value, uint size)')

export const setHook = user('intptr SetWindowsHookExW(int kind, void *callback, intptr module, uint thread)')
export const nextHook = user('intptr CallNextHookEx(intptr hook, int code, uintptr message, void *event)')
export const waitForMessage = user('uint MsgWaitForMultipleObjectsEx(uint, void *, uint ms, uint kinds, uint flags)')
export const peekMessage = user('int PeekMessageW(void *message, intptr window, uint first, uint last, uint remove)')
export const moduleHandle = kernel('intptr GetModuleHandleW(str16 name)')

export const MESSAGE_BYTES = 48
