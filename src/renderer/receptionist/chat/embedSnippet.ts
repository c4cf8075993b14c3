/** The code for the practice's website; null for an id that could be markup there. */
export const embedSnippet = (formsUrl: string, widgetId: string): string | null =>
  /^[\w-]+$/.test(widgetId)
    ? [
        '<!-- Kivo Chat Widget -->',
        `<script src="${formsUrl.replace(/\/+$/, '')}/v1/chat.js" data-widget-id="${widgetId}"></script>`,
        '<!-- End Kivo Chat Widget -->',
      ].join('\n')
    : null
