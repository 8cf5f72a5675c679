/**
 * Files that the system's own programs only show. Everything else might run: what does, differs from system to system and
 * with what is installed, so no list of the dangerous ones is ever complete.
 */
const SHOWN_KINDS = [
  'png jpg jpeg gif svg webp avif heic bmp tif tiff mp4 webm mov pdf',
  'txt md log rpt json yaml yml csv tsv xlsx docx pptx ods odt odp',
  'kicad_pro kicad_pcb kicad_sch kicad_sym kicad_mod kicad_wks kicad_dru net',
  'gbr gbrjob gtl gbl gts gbs gto gbo gtp gbp gm1 drl xln pos lbrn2',
  'step stp iges igs stl obj glb gltf 3mf wrl dxf scad',
  'zip gz tgz tar bz2 xz zst 7z rar',
]
// A colon in a name leads Windows to something else within the file.
const SHOWN_FILE = new RegExp(`(^|[\\\\/])[^\\\\/:]+\\.(${SHOWN_KINDS.join(' ').replaceAll(' ', '|')})$`, 'i')

/** Whether a click may open the file with the program that the system has for it. */
export const isOnlyShown = (path: string): boolean => SHOWN_FILE.test(path)
