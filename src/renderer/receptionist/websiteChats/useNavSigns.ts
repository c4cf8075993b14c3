import type { NavSigns } from '#renderer/frame/shell/feature.ts'
import { useWaitingVisitors } from '#renderer/messages/website/useWebChats.ts'

export const useNavSigns = (): NavSigns => ({ counts: { 'website-chat': useWaitingVisitors().visitors.length } })
