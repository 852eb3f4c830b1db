export { ConversationsRail } from './ConversationsRail.tsx'
export { CommunityRail } from './frame/CommunityRail.tsx'
export { RailColumn } from './frame/RailColumn.tsx'
