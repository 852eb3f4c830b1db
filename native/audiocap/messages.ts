// Between the module and its utility process. A capture's handle is the id of the question that started it.
import type { AudioSession, CaptureMode } from '../contract.ts'

export type Question = { ask: 'apps' } | { ask: 'start'; pid: number; mode: CaptureMode }
export type Order = { id: number } & (Question | { ask: 'stop' })

export interface Answer {
  apps?: AudioSession[]
  error?: string
}

export type Report = { id: number } & ({ answer: Answer } | { pcm: Float32Array })
