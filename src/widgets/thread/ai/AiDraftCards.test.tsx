import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeAll, expect, test } from 'vitest'
import type { AiDraftTarget, ServerFrame } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { ToastProvider } from '../../../ground/ui/feedback/index.ts'
import { followInput } from '../../../ground/ui/overlay/last-input.ts'
import { useAiDraftBanner } from './AiDraftCards.tsx'

beforeAll(followInput)

const ADA: AiDraftTarget = { kind: 'dm', userId: 'ada' }

const listed = (...ids: string[]): ServerFrame => ({
  type: 'ai-drafts',
  drafts: ids.map((id) => ({ id, tokenName: 'Scribe', body: id, target: ADA })),
})

const Thread = ({ target }: { target: AiDraftTarget }) => (
  <div>
    {useAiDraftBanner(target)}
    <input className="composer-editable" />
  </div>
)

function open(...views: Record<string, AiDraftTarget>[]) {
  const played = playDomains({ connection: { features: { aiSettings: true } } })
  const threads = views.flatMap(Object.entries).map(([name, target]) => <Thread key={name} target={target} />)
  render(<ToastProvider>{threads}</ToastProvider>, played)
  return played
}

test('a refusal keeps the card; an answered draft hands the focus on, the last one to the composer', async () => {
  const { hear, takeSent } = open({ home: ADA, other: { kind: 'group', groupId: 'ada' } })
  const sendButtons = () => screen.getAllByRole('button', { name: 'Send' })
  hear(listed('a', 'b'))
  expect(sendButtons()).toHaveLength(2)

  await userEvent.click(sendButtons()[1] ?? document.body)
  hear({ type: 'ai-draft-result', draftId: 'b', outcome: 'refused', message: 'Not now.' })
  screen.getByText('Not now.')
  await userEvent.keyboard('{Enter}')
  hear(listed('a'))
  await userEvent.keyboard('{Enter}')
  hear(listed())
  expect(takeSent()).toEqual(['b', 'b', 'a'].map((draftId) => ({ type: 'ai-draft-send', draftId })))
  expect(document.activeElement).toBe(screen.getAllByRole('textbox')[0])
})

test('two outcomes in a row are each told once, though two views show the conversation', () => {
  const { hear } = open({ home: ADA, call: ADA })
  hear(
    listed('a', 'b'),
    listed(),
    { type: 'ai-draft-result', draftId: 'a', outcome: 'sent' },
    { type: 'ai-draft-result', draftId: 'b', outcome: 'held' },
  )
  screen.getByText('Sent — marked as sent by AI.', { ignore: '.sr, .sr *' })
  screen.getByText('Sent for approval.', { ignore: '.sr, .sr *' })
})
