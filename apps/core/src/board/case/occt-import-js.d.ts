/** Reads files of CAD programs. It brings no types of its own. */
declare module 'occt-import-js' {
  export interface StepMesh {
    name: string
    /** Three numbers for each corner. */
    attributes: { position: { array: number[] } }
    /** Three corners for each triangle. */
    index: { array: number[] }
  }

  export interface StepReader {
    ReadStepFile(
      content: Uint8Array,
      options: {
        linearUnit?: 'millimeter'
        linearDeflectionType?: 'bounding_box_ratio'
        linearDeflection?: number
        angularDeflection?: number
      } | null,
    ): { success: boolean; meshes: StepMesh[] }
  }

  export default function load(options?: {
    print(text: string): void
    printErr(text: string): void
  }): Promise<StepReader>
}
