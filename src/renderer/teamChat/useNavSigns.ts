import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { NavSigns } from '#renderer/frame/shell/feature.ts'
import type { TeamChatCounts } from '#shared/teamChat.ts'

const NONE: TeamChatCounts = { forYou: 0, channels: 0 }

/** Keeps the last counts while they can't be read. */
export function useTeamChatCounts(enabled: boolean): TeamChatCounts {
  const { data } = useLoad({
    key: ['teamChat', 'counts'],
    load: () => window.kivo.teamChat.counts(),
    live: { signals: ['team-messages'] },
    enabled,
  })
  return data ?? NONE
}

export function useNavSigns(): NavSigns {
  const { forYou, channels } = useTeamChatCounts(kivoConfig.practiceScope)
  return {
    counts: { 'team-chat': forYou },
    dots: { 'team-chat': forYou === 0 && channels > 0 ? 'tint' : undefined },
  }
}
