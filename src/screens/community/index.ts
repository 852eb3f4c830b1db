import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const CommunitySidebarHost = lazyScreen(() =>
  import('./sidebar/CommunitySidebarHost.tsx').then((m) => m.CommunitySidebarHost),
)

export const CommunityMainHost = lazyScreen(() =>
  import('./channel/CommunityMainHost.tsx').then((m) => m.CommunityMainHost),
)

export const CreateCommunityModal = lazyScreen(() =>
  import('./dialogs/create/CreateCommunityModal.tsx').then((m) => m.CreateCommunityModal),
)

export const JoinCommunityModal = lazyScreen(() =>
  import('./dialogs/join/JoinCommunityModal.tsx').then((m) => m.JoinCommunityModal),
)

export const AddBotModal = lazyScreen(() => import('./dialogs/add-bot/AddBotModal.tsx').then((m) => m.AddBotModal))
