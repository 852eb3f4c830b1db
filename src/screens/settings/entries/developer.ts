/*
 * Lists the developer tab's two search entries, one for existing bots and one for the portal where
 * bots are made.
 */
import { section } from './entry.ts'

/**
 * The bots row has no text in HINTS, so its hint stays undefined and hintVaries marks it; the
 * portal row gets its fixed hint by id.
 */
export const DEVELOPER_ENTRIES = [
  ...section('developer', 'Your bots', [
    {
      id: 'developer.bots',
      label: 'Bots on your account',
      hintVaries: true,
      // Also the words of someone who checks what can still act for their account.
      keywords: [
        'programs connected to your account',
        'bot',
        'bots',
        'programs',
        'connected',
        'access',
        'token',
        'revoke',
        'password reset',
        'sign out everywhere',
        'compromised',
        'hacked',
        'last used',
        'disconnect',
      ],
    },
  ]),
  ...section('developer', 'Building your own', [
    {
      id: 'developer.portal',
      label: 'Developer portal',
      keywords: ['create a bot', 'api', 'documentation', 'docs', 'install link', 'rotate token', 'integration'],
    },
  ]),
]
