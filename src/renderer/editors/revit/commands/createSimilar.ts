import { toast } from 'sonner';
import type { RevitDocState, RevitEditor, RevitPlaceableType } from '../editorTypes';
import { shownRevitElement } from '../store/views';
import { revitToolSpecFor } from '../tools/table';

/** The commands that draw more of a category. */
const COMMAND_OF_CATEGORY: Readonly<Record<string, string>> = {
  OST_Walls: 'arch.wall',
  OST_Doors: 'arch.door',
  OST_Windows: 'arch.window',
  OST_Rooms: 'arch.room',
  OST_Grids: 'arch.grid',
  OST_Levels: 'arch.level',
  OST_Columns: 'arch.column',
  OST_Floors: 'arch.floor',
  OST_Roofs: 'arch.roof',
  OST_Ceilings: 'arch.ceiling',
  OST_StairsRailing: 'arch.railing',
  OST_StructuralFraming: 'str.beam',
  OST_StructuralColumns: 'str.column',
  OST_MEPSpaces: 'ana.space',
  OST_DuctCurves: 'sys.duct',
  OST_PipeCurves: 'sys.pipe',
  OST_CableTray: 'sys.cableTray',
  OST_Conduit: 'sys.conduit',
  OST_DuctTerminal: 'sys.airTerminal',
  OST_MechanicalEquipment: 'sys.mechEquipment',
  OST_PlumbingFixtures: 'sys.plumbingFixture',
  OST_ElectricalEquipment: 'sys.electricalEquipment',
  OST_LightingFixtures: 'sys.lightingFixture',
  OST_DuctFitting: 'sys.ductFitting',
  OST_PipeFitting: 'sys.pipeFitting',
  OST_CableTrayFitting: 'sys.cableTrayFitting',
  OST_ConduitFitting: 'sys.conduitFitting',
  OST_Furniture: 'arch.component',
  OST_FurnitureSystems: 'arch.component',
  OST_Casework: 'arch.component',
  OST_GenericModel: 'arch.component',
  OST_SpecialityEquipment: 'arch.component',
  OST_ElectricalFixtures: 'arch.component',
  OST_Planting: 'arch.component',
  OST_Entourage: 'arch.component',
};

/** Starts the tool that draws what is selected, with the same type. */
export function createSimilar({ store, tools }: RevitEditor): void {
  const state = store.getState();
  const [id] = state.selected;
  if (id === undefined) return;
  const { category, type } = similarTo(state, id);
  const spec = revitToolSpecFor(COMMAND_OF_CATEGORY[category.builtin ?? ''] ?? '');
  if (!spec) {
    const name = category.name ?? 'this element';
    toast.message(`Create Similar: ${name} cannot be drawn in the editor yet; ask Dolva in the chat`);
    return;
  }
  if (type) {
    const { tool, categories = [] } = spec;
    const values = state.placementByTool.get(tool)?.values ?? {};
    state.setPlacement({ tool, categories, type, values });
  }
  tools.start(spec);
}

interface Similar {
  readonly category: { readonly builtin: string | null; readonly name: string | null };
  readonly type: RevitPlaceableType | null;
}

/** As far as it is known: the plan tells less of an element than Revit does. */
function similarTo(state: RevitDocState, id: string): Similar {
  const details = state.details.get(id);
  const element = shownRevitElement(state, id);
  const name = details?.category?.name ?? element?.category ?? null;
  const builtin =
    details?.category?.builtin ??
    state.categories.find((category) => category.name === name)?.builtin ??
    null;
  const category = { builtin, name };
  const typeId = Number(details?.type?.id ?? element?.typeId);
  if (!(typeId > 0)) return { category, type: null };
  return {
    category,
    type: {
      id: typeId,
      name: details?.type?.name ?? element?.typeName ?? '',
      family: details?.family ?? element?.family ?? null,
      category: builtin,
      categoryName: name,
      dims: null,
      shape: null,
      placement: null,
      isDefault: false,
    },
  };
}
