import { create } from "zustand";
import { select, showChat, wake } from "../state/agentActions";
import { isAsleep } from "../state/world";
import type { View } from "../state/views";
import { IconButton } from "../ui/Icons";
import { qm } from "../ui/qm";
import { hint } from "../ui/shortcuts";
