/*
 * Lets the user choose a PNG or JPEG and shows it with its name. The file is held by the parent: a
 * choice goes up through onChoose and comes back as image, so a file that was turned down there is
 * not previewed here.
 */
import { useEffect, useState } from 'react'
import { FileButton } from './file-button.tsx'

interface Props {
  image: File | null
  disabled: boolean
  onChoose: (image: File | null) => void
}

/** A picture that is attached as it is. */
export function SketchImage({ image, disabled, onChoose }: Props) {
  return (
    <div className="m-auto flex min-h-0 flex-col items-center gap-3 p-5 text-center">
      {image && <Preview key={image.name + image.lastModified} image={image} />}
      {image && <p className="max-w-full truncate">{image.name} · Saved unchanged when you attach</p>}
      <FileButton
        chooser="Choose a sketch or reference image"
        accept="image/png,image/jpeg,.png,.jpg,.jpeg"
        disabled={disabled}
        onFile={onChoose}
      >
        Choose a sketch or reference image
      </FileButton>
      <p className="zq-hint max-w-md">
        PNG or JPEG. A sketch helps explain your idea; describe any dimensions or electrical requirements in your
        message.
      </p>
    </div>
  )
}

function Preview({ image }: { image: File }) {
  const [url, setUrl] = useState<string>()
  // The first render has no address yet. One is made per file and revoked when the file changes or
  // the preview goes, as the browser would otherwise keep the data for as long as the page lives.
  useEffect(() => {
    const created = URL.createObjectURL(image)
    // oxlint-disable-next-line react/set-state-in-effect -- the address is to be released with the picture
    setUrl(created)
    return () => URL.revokeObjectURL(created)
  }, [image])
  return <img src={url} alt="Selected sketch" className="min-h-0 max-w-full flex-1 object-contain" />
}
