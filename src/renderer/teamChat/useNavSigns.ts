/*
 * Gives the navigation its team chat signs, either from the practice's own counts or by adding up
 * the unread messages of the person's lines.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import type { TeamChatCounts } from '#shared/team/teamChat.ts'

import { useUnreadTeam } from './lineOnly/useUnreadTeam.ts'

const NONE: TeamChatCounts = { forYou: 0, channels: 0 }

/** Keeps the last counts while they can't be read. */
function usePracticeSigns(): NavSigns {
  const counts = useLoad({
    key: ['teamChat', 'counts'],
    load: () => window.kivo.teamChat.counts(),
    live: { signals: ['team-messages'] },
  })
  // The dot shows only without a number: forYou 0 and channels 3 give a dot, forYou 2 and channels
  // 3 give the number 2 alone.
  const { forYou, channels } = counts.data ?? NONE
  return {
    counts: { 'team-chat': forYou },
    dots: { 'team-chat': forYou === 0 && channels > 0 ? 'tint' : undefined },
  }
}

function useLineOnlySigns({ lines, session }: ShellProps): NavSigns {
  const unread = Object.values(useUnreadTeam(lines, session.user_email))
  return { counts: { 'team-chat': unread.reduce((sum, count) => sum + count, 0) } }
}

/**
 * Chosen once, as the module loads, so the order of hooks can't change between renders.
 */
export const useNavSigns: (shell: ShellProps) => NavSigns = kivoConfig.practiceScope
  ? usePracticeSigns
  : useLineOnlySigns
