/*
 * Shows what is attached to a team chat message. A picture is fetched over the bridge and drawn in
 * place, while another kind of file stands as a button whose click asks the bridge to save it.
 * Both address the content by message id together with blob id, and both print the size through
 * the same helper.
 */
import './teamFiles.css'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { TeamChatFile } from '#shared/team/teamChat.ts'
import { dots, fileSize } from '#shared/values/words.ts'
import { errText } from '#ui/errText.ts'
import { DocumentIcon, DownloadIcon, ImageIcon } from '#ui/icons/icons.ts'

interface FileProps {
  messageId: string
  file: TeamChatFile
}

/**
 * Below 1024 the bytes are printed as they are: 1023 gives "1023 B", while 1024 already goes
 * through fileSize.
 */
const sizeOf = ({ size }: { size: number }) => (size < 1024 ? `${size} B` : fileSize(size))

export const fileLabel = (file: { name: string; size: number }): string => dots(file.name, sizeOf(file))

export function ImageFile({ messageId, file }: FileProps) {
  // Both ids are in the key, so two attachments never share an entry, and the infinite freshness
  // asks that a loaded picture not count as stale.
  const { data, failed, error } = useLoad({
    key: ['teamChat', 'image', messageId, file.blob_id],
    load: () => window.kivo.teamChat.image(messageId, file.blob_id),
    freshMs: Infinity,
  })
  // False as long as nothing failed, which lets the label of the blank fall back on its loading
  // text.
  const failure = failed && errText(error, 'Couldn’t open the image')
  return (
    <figure className="kivo-team-files__picture">
      {data ? (
        <img src={data} alt={file.name} />
      ) : (
        <span className="kivo-team-files__blank" role="img" aria-label={failure || `Loading ${file.name}`}>
          <ImageIcon size={22} />
        </span>
      )}
      <figcaption>{dots(fileLabel(file), failure)}</figcaption>
    </figure>
  )
}

export function FileButton({ messageId, file }: FileProps) {
  const save = useAction(() => window.kivo.teamChat.saveFile(messageId, file.blob_id), {
    failure: 'Couldn’t save the file',
  })
  return (
    <button
      type="button"
      className="kivo-team-files__file"
      aria-label={`Save ${file.name}`}
      aria-busy={save.busy}
      onClick={() => save.run()}
    >
      <DocumentIcon size={18} />
      <span className="kivo-text-cut kivo-team-files__name">{file.name}</span>
      <span className="kivo-team-files__size">{sizeOf(file)}</span>
      <DownloadIcon size={16} />
    </button>
  )
}
