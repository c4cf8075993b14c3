import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Where the line's AI books: its own booking calendar, or one of another provider that is connected to the line. */
export const useLineCalendar = (lineId: string) =>
  useLoad({
    key: ['receptionist', 'calendar', lineId],
    async load() {
      const { lines } = window.kivo
      const [own, connected] = await Promise.all([lines.getScheduling(lineId), lines.getCalendarConfig(lineId)])
      return own.enabled ? own : connected
    },
  })
