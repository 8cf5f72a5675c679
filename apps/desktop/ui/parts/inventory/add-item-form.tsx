/*
 * Collects the details of a new stock item and sends them to the cloud. What is typed lives in a
 * store under the account rather than in the component, so a form that is closed by its parent and
 * mounted again shows the same draft. Each render derives the item to send from that draft; while
 * something is missing the result is null and the submit button stays off. The draft is dropped
 * after a successful send or on Cancel, and a failed send leaves it as it was.
 */
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useInventoryMutations, useIsAddingStock } from '../../../data/accessors/cloud.ts'
import { Button } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { cloudErrorMessage } from '../shopping/cloud-failure.ts'
import { dropNewStock, editNewStock, stockInput, useNewStock } from './new-stock.ts'

const IMAGE_ACCEPT = 'image/png,image/jpeg,image/webp,image/gif,image/heic,image/heif'

export function AddItemForm({ onDone }: { onDone: () => void }) {
  const account = useCloudAccount()
  const typed = useNewStock(account)
  const { create } = useInventoryMutations()
  // A form that is mounted again while an item is still on its way has to be disabled too, or the
  // same draft could be sent twice.
  const isAdding = useIsAddingStock()
  const input = stockInput(typed)
  const done = () => {
    dropNewStock(account)
    onDone()
  }
  const submit = async () => {
    // Narrows input to an item for the call below, and turns away a submit that comes while
    // another is running.
    if (!input || isAdding) return
    const { photo } = typed
    try {
      // A rejection jumps over done, so the draft stays for another try.
      await create.mutateAsync({ input, image: photo ? { data: photo, filename: photo.name } : undefined })
      done() // also when the inventory was closed meanwhile: the item would be offered to be added once more
    } catch {
      // The form shows why.
    }
  }
  // The name serves as key twice: field('mpn', 'MPN') shows typed.mpn and writes { mpn: text }
  // back. The label is given as aria-label too, as a placeholder is out of sight once something is
  // typed.
  const field = (name: 'name' | 'mpn' | 'quantity' | 'location' | 'tags', label: string) => ({
    'aria-label': label,
    placeholder: label,
    value: typed[name],
    disabled: isAdding,
    onChange: ({ target }: { target: HTMLInputElement }) => editNewStock(account, { [name]: target.value }),
  })
  return (
    <form
      noValidate
      aria-label="Add inventory item"
      data-testid="inventory-add-form"
      className="zq-card mt-3 grid flex-none grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3 p-3.5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void submit()
      }}
    >
      <Input {...field('name', 'Name *')} autoFocus maxLength={200} />
      <Input {...field('mpn', 'MPN')} maxLength={200} />
      <Input {...field('quantity', 'Quantity')} type="number" min={0} />
      <Input {...field('location', 'Location (e.g. lab / drawer A3)')} maxLength={200} />
      <Input {...field('tags', 'Tags, comma separated')} />
      <label className="flex min-w-0 items-center gap-2 text-sm">
        Photo
        <input
          type="file"
          accept={IMAGE_ACCEPT}
          className="min-w-0 flex-1 file:me-2 file:h-8 file:rounded-md file:border file:border-border file:bg-hover file:px-3"
          ref={(input) => showFile(input, typed.photo)}
          disabled={isAdding}
          onChange={({ target }) => editNewStock(account, { photo: target.files?.[0] ?? null })}
        />
      </label>
      <div className="col-span-full flex items-center gap-2">
        <span role="alert" className="min-w-0 flex-1 text-danger">
          {create.error && cloudErrorMessage(create.error)}
        </span>
        <Button disabled={isAdding} onClick={done}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" disabled={!input || isAdding}>
          {isAdding ? 'Adding...' : 'Add item'}
        </Button>
      </div>
    </form>
  )
}

/** A field for files begins empty, also where one has been chosen before. */
function showFile(input: HTMLInputElement | null, file: File | null): void {
  // The ref callback is written inline, so this can run after any render; a field that already
  // holds a file is left alone.
  if (!input || !file || input.files?.length) return
  // A FileList can't be constructed directly, but a DataTransfer supplies one that the field
  // accepts.
  const files = new DataTransfer()
  files.items.add(file)
  input.files = files.files
}
