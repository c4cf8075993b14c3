import './support.css'

/** What went to the clipboard, so that nobody sends more than they have seen. */
export const CopiedPreview = ({ lines }: { lines: string[] | null }) =>
  lines && (
    <pre className="kivo-support__preview" role="group" aria-label="Copied diagnostics">
      {lines.join('\n')}
    </pre>
  )
